#include "shell/windows/ModuleIcon.h"

#include "shared/window/LineIcon.h"
#include <QHash>

namespace {

const QHash<QString, const char*> Drawings = {
    {QStringLiteral("mnuAP"),
     "M 6 3 L 14 3 L 18 7 L 18 21 L 6 21 Z M 9 11 L 15 11 M 9 14 L 15 14 M 9 17 L 12 17"},
    {QStringLiteral("mnuAR"),
     "M 3 7 L 21 7 L 21 18 L 3 18 Z O 12 12.5 2.6 M 6 10 L 6 10.1 M 18 15 L 18 15.1"},
    {QStringLiteral("mnuGL"), "M 12 6 C 9 4 6 4 3 5 L 3 19 C 6 18 9 18 12 20 C 15 18 18 18 21 19 L 21 5 "
                              "C 18 4 15 4 12 6 L 12 20"},
    {QStringLiteral("mnuJC"),
     "M 3 11 L 12 4 L 21 11 M 5.5 9.5 L 5.5 20 L 18.5 20 L 18.5 9.5 M 10 20 L 10 14 L 14 14 "
     "L 14 20"},
    {QStringLiteral("mnuPR"), "O 12 8 4 M 4 21 C 5 13.5 19 13.5 20 21"},
    {QStringLiteral("mnuPO"), "M 2.5 4 L 5.5 4 L 8 15 L 18.5 15 L 21 7 L 6.3 7 O 9.5 19 1.4 O 17 19 1.4"},
    {QStringLiteral("mnuCB"), "M 5 3 L 19 3 L 19 21 L 5 21 Z M 8.5 8 L 15.5 8 M 8.5 14.5 L 11 17 L 15.5 12"},
    {QStringLiteral("mnuTM"), "O 12 12 9 M 12 7 L 12 12 L 15.5 14"}};

} // namespace

QIcon ModuleIcon(const QString& menu, const QColor& color, int size) {
    return LineIcon(Drawings.value(menu, ""), color, size);
}

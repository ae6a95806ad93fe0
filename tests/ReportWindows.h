#pragma once

#include "Reports.h"
#include "Windows.h"

// Opens the windows of reports, chooses options and reads what they show.
template <class Books = WindowTest> class ReportWindowTest : public Books {
protected:
    static Window& Choose(const char* command, std::initializer_list<const char*> options = {}) {
        CommandOf(QString::fromLatin1(command))();
        Settle();
        Window& window = *OpenWindows().last();
        for (const char* option : options)
            for (QAbstractButton* button : window.findChildren<QAbstractButton*>())
                if (button->text() == QLatin1String(option)) button->click();
        return window;
    }
    // The report as it is shown, with single blanks
    QString Preview(Window& window) {
        Tray.Shown.clear();
        Click(window, "btnPreview");
        return Tray.Shown.value(0)
            .replace(QRegularExpression(QStringLiteral("[ -]*\n[- =]*")), QStringLiteral("\n"))
            .replace(QRegularExpression(QStringLiteral(" +")), QStringLiteral(" "));
    }

    ReportTray Tray;
};

#define EXPECT_HAS(text, part) EXPECT_TRUE((text).contains(QStringLiteral(part))) << qPrintable(text)
#define EXPECT_HAS_NOT(text, part) EXPECT_FALSE((text).contains(QStringLiteral(part))) << qPrintable(text)

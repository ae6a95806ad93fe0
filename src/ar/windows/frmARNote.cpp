#include "ar/windows/frmARNote.h"

#include "ar/clsARCustomer.h"
#include <QLineEdit>

frmARNote::frmARNote(clsARCustomer& customer) : Window(QStringLiteral("Notes")) {
    setAttribute(Qt::WA_DeleteOnClose);
    for (int i = 0; i < 6; ++i) {
        Entry& note =
            Body().Text(("fldAR" + QByteArray::number(i)).constData(), QStringLiteral("%1.").arg(i + 1));
        note.Characters(50).SetText(customer.Note[i]());
        static_cast<QLineEdit*>(note.Widget())->setReadOnly(true);
    }
    Body().Note(
        QStringLiteral("Highlight & Ctrl+C to Copy.\nClick on invoice description & Ctrl+V to insert."));
    ExitButton("btnClose", QStringLiteral("&Close"));
}

void frmARNote::ShowAbove(QWidget& lines) {
    setParent(lines.window(), Qt::Tool);
    resize(sizeHint());
    const QPoint corner = lines.mapToGlobal(QPoint(lines.width() - width(), -height()));
    move(corner.x(), std::max(corner.y(), 0));
    show();
    activateWindow(); // else Esc would mean the window behind it
}

bool frmARNote::HasNotes(const clsARCustomer& customer) {
    for (int i = 0; i < 6; ++i)
        if (!customer.Note[i]().trimmed().isEmpty()) return true;
    return false;
}

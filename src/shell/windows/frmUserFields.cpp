#include "shell/windows/frmUserFields.h"

#include "shared/window/MainWindow.h"

frmUserFields::frmUserFields() : Window(QStringLiteral("User Defined Field Labels")) {
    Information.Read();
    Page("Jobs", "JC", Information.JCName, Information.JCType);
    Page("Vendors", "AP", Information.APName, Information.APType);
    Page("Customers", "AR", Information.ARName, Information.ARType);
    Page("Employees", "PR", Information.PRName, Information.PRType);
    Body().Note(QStringLiteral("A field without a label is not shown."));
    ShowFields();
    OKAndCancel([this] { return Information.Save() && ControlInfo().Read(); });
}

void frmUserFields::Page(const char* caption, const char* name, FieldArray<QString>& labels,
                         FieldArray<short>& kinds) {
    const QStringList captions = {QStringLiteral("Text"), QStringLiteral("Number"),
                                  QStringLiteral("Currency")};
    Form& page = Body().Page(QString::fromLatin1(caption));
    for (int i = 0; i < labels.Count(); ++i) {
        const QByteArray number = name + QByteArray::number(i + 1);
        Field<short>& kind = kinds[i];
        page.Text(("fld" + number).constData(), QStringLiteral("Field %1").arg(i + 1), &labels[i]);
        page.Beside()
            .Choice(("fldType" + number).constData(), {}, captions)
            .Bind([&kind, captions] { return captions.value(kind()); },
                  [&kind, captions](const QString& text) { kind = short(captions.indexOf(text)); });
    }
}

static const Command userFields("mnuUserFields", [] { OpenWindow<frmUserFields>(); });

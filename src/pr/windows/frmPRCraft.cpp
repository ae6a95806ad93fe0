#include "pr/windows/frmPRCraft.h"

#include "shared/window/MainWindow.h"

frmPRCraft::frmPRCraft() : Window(QStringLiteral("Payroll Crafts")) {
    Crafts.setMinimumWidth(fontMetrics().horizontalAdvance(u'0') * 104);
    Craft.Skip([this] { return Crafts.CurrentId() != 0; }); // time cards know it by its code
    Crafts.CheckRow = [this] { return CheckCraft(); };
    Crafts.Deleting = [this](const QList<int>& rows) { return MayDelete(rows); };
    if (Edit.Load({RowsOf<clsPRCraft>(QStringLiteral("1"), {})}, windowTitle()))
        Crafts.Show(RecordRows(Row, [this] { return Row.MoveFirst(); }));
    OKAndCancel([this] { return Crafts.CommitRow() && Edit.Save(windowTitle()); });
}

EntryGrid::RowCheck frmPRCraft::CheckCraft() {
    for (const GridColumn* column : {&Craft, &Description, &Unit, &Regular, &Overtime, &Premium}) {
        if (!column->IsBlank()) continue;
        Message(QStringLiteral("You must fill all fields before leaving the line."));
        Crafts.GoTo(*column);
        return EntryGrid::Refuse;
    }
    return EntryGrid::Store;
}

bool frmPRCraft::MayDelete(const QList<int>& rows) {
    for (int row : rows) {
        if (!clsPRCraft::IsUsed(Crafts.TextOf(row, Craft))) continue;
        return Refuse(QStringLiteral("This craft has been used on time cards.\nIt may not be deleted."));
    }
    return true;
}

frmAddCraft::frmAddCraft(const QString& craft) : Window(QStringLiteral("Add a Craft")) {
    Body().Note(
        QStringLiteral("The craft code you entered is not in Payroll.  You may enter that craft now or "
                       "press Cancel to choose a different craft."));
    Body().Display("txtCraft", QStringLiteral("New craft code:")).SetText(craft.trimmed());
    Description = &Body().Text("fldDescription", QStringLiteral("Description")).Size(20);
    Unit = &Body().Text("fldUnit", QStringLiteral("Unit")).Size(12);
    Regular = &Body().Amount("fldRegular", QStringLiteral("Regular rate"));
    Overtime = &Body().Amount("fldOvertime", QStringLiteral("Overtime rate"));
    Premium = &Body().Amount("fldPremium", QStringLiteral("Premium rate"));
    OKAndCancel([this, craft] { return Add(craft); });
}

bool frmAddCraft::Add(const QString& code) {
    for (Entry* field : {Description, Unit, Regular, Overtime, Premium}) {
        if (!field->IsBlank()) continue;
        return Refuse(QStringLiteral("You must enter all fields for the craft."), *field);
    }
    clsPRCraft craft;
    if (craft.Read("=", code)) return true;
    craft.AddNew();
    craft.Craft = code;
    craft.Description = Description->Text();
    craft.Unit = Unit->Text();
    craft.RegularRate = Regular->Amount();
    craft.OvertimeRate = Overtime->Amount();
    craft.PremiumRate = Premium->Amount();
    return craft.Save();
}

static const Command crafts("mnuPRCrafts", [] { OpenWindow<frmPRCraft>(); });

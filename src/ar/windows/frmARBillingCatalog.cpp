#include "ar/windows/frmARBillingCatalog.h"

#include "jc/JCLibrary.h"
#include "po/windows/CatalogItems.h"
#include "shared/window/MainWindow.h"
#include <QPushButton>

frmARBillingCatalog::frmARBillingCatalog() : Window(QStringLiteral("Accounts Receivable - Billing Catalog")) {
    Items.setMinimumWidth(fontMetrics().averageCharWidth() * 146);
    Division.Key().List(Codes::Divisions).ShowName().Check([this] { return CheckDivision(); });
    Class.Letters(CostClassLetters).List(Codes::Classes).Check([this] {
        if (Class.IsBlank() || !CostClassName(Class.Text()).isEmpty()) return true;
        return Refuse(QStringLiteral("Class %1 not on file.").arg(Class.Text()));
    });
    EditCatalogItems(
        Items, Item, {Code, Name, Price, Category, QStringLiteral("Category %1 not on file.")},
        [this] { return shown; }, [this](const QString& problem) { Message(problem); });
    Items.RowsChanged = [this] { SetChanged(true); };

    btnSave = Button("btnSave", QStringLiteral("&Save"), [this] {
        if (Save()) AfterSave([this] { ResetCatalogWindow(); });
    });
    btnCancel = Button("btnCancel", QStringLiteral("&Cancel"), [this] { ResetCatalogWindow(); });
    btnDelete = Button("btnDelete", QStringLiteral("&Delete"), [this] { DeleteDivisionItems(); });
    btnExit = ExitButton("btnExit", QStringLiteral("E&xit"));
    ResetCatalogWindow();
}

void frmARBillingCatalog::ResetCatalogWindow() {
    Edit.Clear();
    loaded.clear();
    Division.SetText(BillingDivision);
    LoadCatalogDivision();
    SetChanged(false);
}

// The divisions edited before stay in the session.
bool frmARBillingCatalog::LoadCatalogDivision() {
    const QString division = FormatKey(Division.Text(), 6);
    if (!loaded.contains(division)) loaded << division;
    Values bound;
    for (const QString& code : std::as_const(loaded)) bound << code;
    const QString any = QStringList(loaded.size(), QStringLiteral("?")).join(u',');
    if (!Edit.Load({RowsOf<clsPOMasterCatalog>(QStringLiteral("Division IN (%1)").arg(any), bound)},
                   windowTitle()))
        return false;
    shown = division;
    Items.Show(CatalogItems(Item, division));
    SetChanged(changed);
    return true;
}

bool frmARBillingCatalog::CheckDivision() {
    if (Division.IsBlank()) Division.SetText(BillingDivision);
    if (!Items.CommitRow()) return false;
    if (Division.Text() != BillingDivision && !clsPOCatalogDivisions().Read("=", Division.Text()))
        return Refuse(QStringLiteral("Division not on file."));
    return LoadCatalogDivision();
}

void frmARBillingCatalog::SetChanged(bool isChanged) {
    changed = isChanged;
    btnSave->setEnabled(changed);
    btnCancel->setEnabled(changed);
    btnDelete->setEnabled(changed || Items.RowCount() > 0);
    SetFirst(changed ? btnSave : btnExit);
}

void frmARBillingCatalog::UserChanged() {
    SetChanged(true);
}

bool frmARBillingCatalog::Save() {
    return Items.CommitRow() && Edit.Save(windowTitle());
}

void frmARBillingCatalog::DeleteDivisionItems() {
    if (!AskCarefully(QStringLiteral("Delete all items in this Division?"))) return;
    const bool deleted = Edit.Save(windowTitle(), [this] { // those that others have added too
        clsPOMasterCatalog row;
        for (clsPOMasterCatalog& item : Each(row, "PrimaryKey", shown)) item.Delete();
    });
    if (deleted) AfterSave([this] { ResetCatalogWindow(); });
}

bool frmARBillingCatalog::MayClose() {
    if (!changed) return true;
    const int answer = Message(QStringLiteral("Do you wish to save changes?"), YesNoCancel | QuestionIcon);
    return MayLeave(answer, [this] { return Save(); });
}

static const Command catalog("mnuARBillingCatalog", [] { OpenWindow<frmARBillingCatalog>(); });

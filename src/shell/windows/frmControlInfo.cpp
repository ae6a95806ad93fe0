#include "shell/windows/frmControlInfo.h"

#include "ar/CashAccountChange.h"
#include "gl/GLBatch.h"
#include "gl/GLPeriodClose.h"
#include "shared/Session.h"
#include "shared/window/Follow.h"
#include "shared/window/MainWindow.h"
#include "shared/window/Selection.h"
#include "shell/Backup.h"
#include "shell/clsSecurity.h"
#include "tm/windows/TMFormCheck.h"
#include <QDir>
#include <QFileInfo>

namespace {

// The first letter of the caption is what the field holds.
void BindLetter(Entry& entry, Field<QString>& field, const QStringList& captions) {
    entry.Bind(
        [&field, captions] {
            for (const QString& caption : captions)
                if (caption.left(1) == field()) return caption;
            return captions.first();
        },
        [&field](const QString& caption) { field = caption.left(1); });
}

} // namespace

frmControlInfo::frmControlInfo() : Window(QStringLiteral("Control Information")) {
    Information.MindOthers();
    if (!Information.Read()) {
        Information.AddNew();
        Information.CompanyNumber = short(Session().Company);
        Information.CompanyName = Session().CompanyName;
        Information.MayChangeGLOpenMonth = true;
    }
    CompanyPage(Body().Page(QStringLiteral("Company")));
    LedgerPage(Body().Page(QStringLiteral("Ledger && Jobs")));
    PayablesPage(Body().Page(QStringLiteral("Payables")));
    ReceivablesPage(Body().Page(QStringLiteral("Receivables")));
    PayrollPage(Body().Page(QStringLiteral("Payroll")));
    PayrollAccountsPage(Body().Page(QStringLiteral("Payroll Accounts")));
    PurchaseOrderPage(Body().Page(QStringLiteral("Purchase Orders")));
    BillingPage(Body().Page(QStringLiteral("Billing")));
    FilesPage(Body().Page(QStringLiteral("Files")));
    if (ListOf(Codes::Accounts).isEmpty())
        Body().Note(
            QStringLiteral("There are no accounts to choose yet.  They are entered in the menu General "
                           "Ledger under \"Ledger Accounts\"."),
            "txtNoAccounts");
    OKAndCancel([this] { return Save(); });
    ShowFields();
    // Wide enough for all tabs and the accounts' names, where the screen is.
    const int width = Body().Tabs()->tabBar()->sizeHint().width() + 4 * fontMetrics().height();
    resize(sizeHint().expandedTo({std::min(width, screen()->availableSize().width() * 9 / 10), 0}));
    EnablePONumbering();
}

// A posting account, or blank for none.
Entry& frmControlInfo::Account(Form& form, const QString& label, Field<int>& field) {
    const QByteArray name = QByteArray("fld") + QByteArray(field.Name()).replace(' ', "");
    Entry& entry = form.Account(name.constData(), label);
    entry.Bind([&field] { return field() ? field.Text() : QString(); },
               [&field](const QString& text) { field.SetText(text); });
    entry.Check([this, &entry] {
        if (entry.IsBlank() || ListOf(Codes::Accounts).isEmpty() ||
            !NameOf(Codes::Accounts, entry.Text()).isEmpty())
            return true;
        return Refuse(QStringLiteral("%1 is not a posting account.").arg(entry.Text()));
    });
    return entry;
}

Entry& frmControlInfo::Month(Form& form, const char* name, const QString& label, Field<short>& field) {
    return form.Choice(name, label, TwelveMonths())
        .Bind([&field] { return QString::fromLatin1(MonthNames[size_t(field()) % 13]); },
              [&field](const QString& text) { field = short(TwelveMonths().indexOf(text) + 1); });
}

void frmControlInfo::Batch(Form& form, const QString& label, const Field<short>& number,
                           const Field<QDate>& date) {
    form.Display("", label).SetText(date().isValid()
                                        ? QStringLiteral("%1 of %2").arg(number()).arg(DateText(date()))
                                        : QStringLiteral("none yet"));
}

void frmControlInfo::CompanyPage(Form& page) {
    // The file may have been copied from another company.
    page.Display("fldCompanyNumber", QStringLiteral("Company number"))
        .SetText(QString::number(Session().Company));
    page.Text("fldCompanyName", QStringLiteral("&Name"), &Information.CompanyName);
    page.Text("fldAddress1", QStringLiteral("&Address"), &Information.Address1);
    page.Text("fldAddress2", {}, &Information.Address2);
    page.Text("fldCity", QStringLiteral("C&ity"), &Information.City);
    page.Beside().Text("fldState", QStringLiteral("State"), &Information.State);
    page.Beside().Text("fldZip", QStringLiteral("Zip"), &Information.Zip).As(FormatZipCode);
    page.Text("fldFederalTaxID", QStringLiteral("&Federal tax ID"), &Information.FederalTaxID);
    page.Text("fldStateTaxID", QStringLiteral("&State tax ID"), &Information.StateTaxID);
    SystemDate = &page.Date("fldSysDate", QStringLiteral("&Processing date"), &Information.CompanyDate)
                      .Hint("For all who have not typed an earlier one for themselves");
}

void frmControlInfo::LedgerPage(Form& page) {
    OpenMonth = &Month(page, "fldOpenMonth", QStringLiteral("&Open month"), Information.CurrentlyOpenMonth);
    OpenYear = &page.Beside().Number("fldOpenYear", {}, &Information.CurrentlyOpenYear).Size(4);
    OpenYear->Corrected([this](const QString& former) {
        for (Entry* year : {PurchasingYear, SalesYear}) Follow(*year, former, OpenYear->Text());
    });
    if (!Information.MayChangeGLOpenMonth()) {
        OpenMonth->Enable(false);
        OpenYear->Enable(false);
        page.Note(QStringLiteral("Postings have been processed: closing the period opens the next month."));
    }
    Month(page, "fldFiscalYearEnds", QStringLiteral("&Fiscal year ends in"), Information.MonthFiscalYearEnds);
    Form& result = page.Frame(QStringLiteral("Profit and loss at the close of a period"));
    const auto ofStatement = [this](Entry& account, Codes kind, const QString& refusal) {
        account.List(kind).Check([this, &account, kind, refusal] {
            if (account.IsBlank() || ListOf(Codes::Accounts).isEmpty() ||
                !NameOf(kind, account.Text()).isEmpty())
                return true;
            return Refuse(refusal.arg(account.Text()));
        });
    };
    ofStatement(Account(result, QStringLiteral("&Debit account"), Information.ProfitLossDebitAccount),
                Codes::IncomeStatementAccounts,
                QStringLiteral("%1 is not a posting account of the income statement."));
    result.Note(QStringLiteral("It should be an account of its own, to which nothing else is posted."));
    ofStatement(Account(result, QStringLiteral("&Credit account"), Information.ProfitLossCreditAccount),
                Codes::BalanceSheetAccounts,
                QStringLiteral("%1 is not a posting account of the balance sheet."));
    Form& jobs = page.Frame(QStringLiteral("Job Cost"));
    jobs.CheckBox("chkJCBudgetCheck", QStringLiteral("&Warn when an entry takes a category over its budget"),
                  &Information.JCBudgetCheck);
}

void frmControlInfo::PayablesPage(Form& page) {
    Account(page, QStringLiteral("&Accounts payable"), Information.APAccount);
    Account(page, QStringLiteral("&Cash"), Information.APCashAccount);
    Account(page, QStringLiteral("&Discounts earned"), Information.APDiscountsEarnedAccount);
    Account(page, QStringLiteral("&Worker's compensation"), Information.APWCAccount);
    Account(page, QStringLiteral("&General liability insurance"), Information.APGLIAccount);
    page.Number("fldNextCheckNumber", QStringLiteral("&Next check number"), &Information.NextCheckNumber);
    page.CheckBox("chkPrintHandWritten", QStringLiteral("&Print checks that are entered with invoices"),
                  &Information.APPrintHandWrittenChecks);
    page.Number("fldAPNextInvoice", QStringLiteral("Next &invoice number from scheduling"),
                &Information.APNextInvoiceNumber);
    PurchasingYear = &page.Number("fldPurchasingYear", QStringLiteral("Vendors' purchases this &year are of"),
                                  &Information.CurrentPurchasingYear)
                          .Size(4);
    Batch(page, QStringLiteral("Last batch"), Information.APBatchNumber, Information.APBatchDate);
}

void frmControlInfo::ReceivablesPage(Form& page) {
    Account(page, QStringLiteral("&Income"), Information.ARIncomeAccount);
    page.CheckBox("chkDefaultIncome", QStringLiteral("&New entries take the income account"),
                  &Information.DefaultARIncomeAccount)
        .Hint("The income account typed last is proposed for all later invoices, also for another kind of "
              "sale");
    Account(page, QStringLiteral("&Accounts receivable"), Information.ARAccount);
    Account(page, QStringLiteral("&Cash"), Information.ARCashAccount);
    Account(page, QStringLiteral("&Sales tax"), Information.SalesTaxAccount);
    Account(page, QStringLiteral("&Retainage receivable"), Information.RetainageReceivableAccount);
    const QStringList numbering = {QStringLiteral("Typed"), QStringLiteral("One sequence for the company"),
                                   QStringLiteral("One sequence per customer")};
    page.Choice("fldARAutonumber", QStringLiteral("Invoice n&umbers"), numbering)
        .Bind([this, numbering] { return numbering.value(Information.ARAutonumber()); },
              [this, numbering](const QString& text) {
                  Information.ARAutonumber = short(numbering.indexOf(text));
              });
    page.Text("fldARLastInvoice", QStringLiteral("&Last invoice number"), &Information.ARLastInvoiceNumber)
        .Keys(KeyFilter::Digits);
    const QStringList years = {QStringLiteral("the fiscal year"), QStringLiteral("the calendar year")};
    SalesYear = &page.Number("fldSalesYear", QStringLiteral("Customers' purchases this &year are of"),
                             &Information.CurrentSalesYear)
                     .Size(4);
    page.Beside()
        .Choice("fldARYear", QStringLiteral("which is"), years)
        .Bind([this, years] { return years[Information.ARUseCalendarYear()]; },
              [this, years](const QString& text) { Information.ARUseCalendarYear = text == years[1]; });
    Batch(page, QStringLiteral("Last batch"), Information.ARBatchNumber, Information.ARBatchDate);
}

void frmControlInfo::PayrollPage(Form& page) {
    const QString next = QStringLiteral("The next pay period to be paid");
    page.Date("fldPeriodStart", QStringLiteral("Pay period &from"), &Information.PayrollPeriodStartDate)
        .Hint(next);
    PeriodEnd = &page.Beside()
                     .Date("fldPeriodEnd", QStringLiteral("to"), &Information.PayrollPeriodEndDate)
                     .Hint(next);
    page.Decimal("fldOvertimeRate", QStringLiteral("&Overtime is paid at"), &Information.PayrollOvertimeRate,
                 4);
    page.Beside().Decimal("fldPremiumRate", QStringLiteral("times the rate, premium time at"),
                          &Information.PayrollPremiumRate, 4);
    page.CheckBox("chkDetailPostings",
                  QStringLiteral("&Post each employee to the ledger and the jobs, not the run"),
                  &Information.DetailPayrollPostings);
    page.CheckBox("chkSeparateChecks", QStringLiteral("Payroll &checks have their own numbers"),
                  &Information.SeparatePRCheckNumbers);
    page.Number("fldPRCheckNumber", QStringLiteral("&Next payroll check number"),
                &Information.PayrollCheckNumber);
    Form& overhead = page.Frame(QStringLiteral("Employer's taxes on job pay"));
    overhead.CheckBox("chkOverheadToJobs", QStringLiteral("Go to the &jobs, and to the time card's account"),
                      &Information.PayrollPostOverheadToJC);
    overhead.CheckBox("chkOwnCategory", QStringLiteral("&Under this category and class, not the time card's"),
                      &Information.PayrollUseJCOverheadCategory);
    overhead.Code("fldOverheadCategory", QStringLiteral("C&ategory"),
                  &Information.PayrollOverheadPostingCategory);
    overhead.Beside()
        .Text("fldOverheadClass", QStringLiteral("Class"), &Information.PayrollOverheadPostingClass)
        .Keys(KeyFilter::CostClass);
}

void frmControlInfo::PayrollAccountsPage(Form& page) {
    Account(page, QStringLiteral("&Cash"), Information.PayrollCashAccount);
    Form& withheld = page.Frame(QStringLiteral("Withheld"));
    Account(withheld, QStringLiteral("&Federal tax"), Information.PayrollFedWHAccount);
    Account(withheld, QStringLiteral("&Social Security"), Information.PayrollFICAWHAccount);
    Account(withheld, QStringLiteral("&Medicare"), Information.PayrollMedicareWHAccount);
    Account(withheld, QStringLiteral("&401(k)"), Information.Payroll401KWHAccount);
    Account(withheld, QStringLiteral("S&tate tax"), Information.PayrollStateWHAccount);
    Form& pay = page.Beside().Frame(QStringLiteral("Pay without time cards"));
    Account(pay, QStringLiteral("Sa&laries"), Information.PayrollUndistributedPayExpenseAccount);
    for (Entry* leave :
         {&Account(pay, QStringLiteral("&Vacation"), Information.PayrollVacationPayExpenseAccount),
          &Account(pay, QStringLiteral("S&ick pay"), Information.PayrollSickPayExpenseAccount),
          &Account(pay, QStringLiteral("&Personal"), Information.PayrollPersonalPayExpenseAccount)})
        leave->Hint("Not used: enter paid leave on the time card, in a line with its expense account");
    EmployerTaxes(page.Frame(QStringLiteral("Employer's taxes")));
}

// One line a tax, one column for what is owed and for each expense.
void frmControlInfo::EmployerTaxes(Form& frame) {
    clsControlInfo& info = Information;
    const struct {
        const char* Heading;
        Field<int>* Accounts[5];
    } columns[] = {
        {"Owed",
         {&info.PayrollEmployersFUTLiabilityAccount, &info.PayrollEmployersFICALiabilityAccount,
          &info.PayrollEmployersMedicareLiabilityAccount, &info.PayrollEmployersSUTLiabilityAccount,
          &info.PayrollEmployersSDILiabilityAccount}},
        {"Expense, job pay",
         {&info.PayrollEmployersFUTDirectExpenseAccount, &info.PayrollEmployersFICADirectExpenseAccount,
          &info.PayrollEmployersMedicareDirectExpenseAccount, &info.PayrollEmployersSUTDirectExpenseAccount,
          &info.PayrollEmployersSDIDirectExpenseAccount}},
        {"Expense, other pay",
         {&info.PayrollEmployersFUTIndirectExpenseAccount, &info.PayrollEmployersFICAIndirectExpenseAccount,
          &info.PayrollEmployersMedicareIndirectExpenseAccount,
          &info.PayrollEmployersSUTIndirectExpenseAccount, &info.PayrollEmployersSDIIndirectExpenseAccount}}};
    const char* const taxes[] = {"Federal unemployment", "Social Security", "Medicare", "State unemployment",
                                 "State disability"};
    for (const auto& column : columns) {
        const bool isFirst = &column == &columns[0];
        Form& fields = (isFirst ? frame : frame.Beside()).TableColumn(QString::fromLatin1(column.Heading));
        for (int tax = 0; tax < 5; ++tax) {
            Entry& account =
                Account(fields, isFirst ? QString::fromLatin1(taxes[tax]) : QString(), *column.Accounts[tax]);
            if (isFirst && tax > 2)
                account.Hint(
                    "Not used: enter the account of each state in the menu Payroll under \"State Tax\"");
        }
    }
}

void frmControlInfo::PurchaseOrderPage(Form& page) {
    NumberPOs = &page.CheckBox("chkPOAutonumber", QStringLiteral("&Number purchase orders automatically"),
                               &Information.POForceAutonumbering);
    const QStringList bases = {QStringLiteral("System"), QStringLiteral("Job")};
    POBase = &page.Choice("fldPOBase", QStringLiteral("&One sequence for the"), bases);
    BindLetter(*POBase, Information.PONumberingBase, bases);
    PONext = &page.Number("fldPONext", QStringLiteral("Ne&xt number"), &Information.POSystemBasedSequencing);
    const QStringList places = {QStringLiteral("Prefix"), QStringLiteral("Suffix")};
    POJobPlace = &page.Choice("fldPOJobPlace", QStringLiteral("&Job code as"), places);
    BindLetter(*POJobPlace, Information.PONumberSuffixingJob, places);
    FirstOfJob = Information.POJobBasedSequencing.Text();
    POJobFirst =
        &page.Number("fldPOJobFirst", QStringLiteral("&First number of a job"))
             .Bind([this] { return FirstOfJob; }, [this](const QString& text) { FirstOfJob = text; });
    for (Entry* entry : {NumberPOs, POBase}) entry->Changed([this] { EnablePONumbering(); });
    page.CheckBox("chkPOOverBudget", QStringLiteral("Orders over a category's &budget may be issued"),
                  &Information.POIssueOverBudget);
    page.CheckBox("chkPOUpdatePrice", QStringLiteral("Invoices &update the vendors' prices"),
                  &Information.POUpdateVendorPriceFromAP);
    page.CheckBox("chkPOQuantity", QStringLiteral("Invoices may exceed the open &quantity"),
                  &Information.POAllowQuantityVariance);
    page.CheckBox("chkPOPrice", QStringLiteral("Invoices may change the unit &cost"),
                  &Information.POAllowPriceVariance);
    Batch(page, QStringLiteral("Last batch"), Information.POBatchNumber, Information.POBatchDate);
}

void frmControlInfo::EnablePONumbering() {
    const bool numbered = NumberPOs->IsChecked(), byJob = POBase->Index() == 1;
    for (const auto& [entry, applies] : {std::pair(POBase, numbered),
                                         {PONext, numbered && !byJob},
                                         {POJobPlace, numbered && byJob},
                                         {POJobFirst, numbered && byJob}})
        entry->Enable(applies, applies);
}

void frmControlInfo::BillingPage(Form& page) {
    Form& materials = page.Frame(QStringLiteral("Time and Material Billing"));
    materials.Number("fldTMLastInvoice", QStringLiteral("&Last invoice number"), &Information.TMLastInvoice);
    TakeTMForm(*this,
               materials.Text("fldTMFormName", QStringLiteral("Invoice &form"), &Information.TMFormName));
    Batch(materials, QStringLiteral("Last batch"), Information.TMBatchNumber, Information.TMBatchDate);
    Form& contracts = page.Frame(QStringLiteral("Contract Billing"));
    Batch(contracts, QStringLiteral("Last batch"), Information.CBBatchNumber, Information.CBBatchDate);
}

void frmControlInfo::FilesPage(Form& page) {
    page.Display("fldDataPath", QStringLiteral("Company data"))
        .SetText(QDir::toNativeSeparators(Session().DataPath));
    ArchivePath = &page.Path("fldArchivePath", QStringLiteral("General Ledger &archives"),
                             &Information.ArchiveDataPath);
    BackupPath = &page.Path("fldBackupPath", QStringLiteral("&Backups"), &Information.BackupPath);
    XMLPath = &page.Path("fldXMLPath", QStringLiteral("Sales &XML documents"), &Information.XMLFilesLocation);
    page.Note(QStringLiteral("Leave a field blank to use the standard folder."));
    page.CheckBox("chkPrinterSetup", QStringLiteral("&Printed reports ask for the printer"),
                  &Information.UsePrinterSetup);
}

bool frmControlInfo::IsUsable(Entry& folder) {
    if (folder.IsBlank() || QFileInfo(ResolveDataPath(folder.Text())).isDir()) return true;
    return Refuse(QStringLiteral("The folder %1 does not exist.").arg(folder.Text()), folder);
}

// Copying the files is left to the user.
bool frmControlInfo::MayLeaveArchives() {
    clsControlInfo stored;
    if (!stored.Read()) return true;
    const QString former = ResolveDataPath(stored.ArchiveDataPath()),
                  chosen = ResolveDataPath(ArchivePath->Text());
    const QStringList missing = MonthsMissingFrom(chosen, MonthArchives(former));
    if (missing.isEmpty() ||
        AskCarefully(FirstLines(QStringLiteral("These General Ledger archives lie in\n%1,\nbut not in\n%2:")
                                    .arg(QDir::toNativeSeparators(former), QDir::toNativeSeparators(chosen)),
                                missing) +
                     QStringLiteral("\n\nUntil you copy them, these months will be missing from reports, the "
                                    "bank reconciliation and backups.\n\nChange the folder anyway?")))
        return true;
    ArchivePath->Focus();
    return false;
}

// The year end moves the totals, and is offered when its time has come.
bool frmControlInfo::MayChangePurchasingYear() {
    clsControlInfo stored;
    if (!stored.Read() || PurchasingYear->Number() <= stored.CurrentPurchasingYear() ||
        CompanyDatabase()
            .QueryValue(
                QStringLiteral(R"(SELECT 1 FROM "AP Vendors" WHERE "Purchases this year" <> 0 LIMIT 1)"))
            .IsNull() ||
        AskCarefully(
            QStringLiteral("What the vendors were paid in %1 will count for %2, and be missing from the "
                           "1099s of %1.  To begin a new year, leave this as it is: the first check of that "
                           "year asks about it.\n\nChange the year anyway?")
                .arg(stored.CurrentPurchasingYear())
                .arg(PurchasingYear->Number())))
        return true;
    PurchasingYear->Focus();
    return false;
}

bool frmControlInfo::Save() {
    if (SystemDate->IsBlank()) return Refuse(QStringLiteral("Please enter a processing date."), *SystemDate);
    if (SystemDate->Date() != ControlInfo().CompanyDate() &&
        !IsYearRight(SystemDate->Date(), windowTitle())) {
        SystemDate->Focus();
        return false;
    }
    for (Entry* year : {OpenYear, PurchasingYear, SalesYear})
        if (year->Number() < 1994) return Refuse(QStringLiteral("Please enter a year from 1994 on."), *year);
    const QDate periodStart = Information.PayrollPeriodStartDate(), periodEnd = PeriodEnd->Date();
    if (periodStart.isValid() && periodEnd.isValid() && periodEnd < periodStart)
        return Refuse(QStringLiteral("The pay period ends before it begins."), *PeriodEnd);
    const int most = std::numeric_limits<short>::max();
    if (POJobFirst->Number() > most)
        return Refuse(QStringLiteral("The first number of a job can be %1 at most.").arg(most), *POJobFirst);
    clsControlInfo stored; // whose folders may be on a stick that is not there now
    stored.Read();
    for (const auto& [folder, former] : {std::pair{ArchivePath, stored.ArchiveDataPath()},
                                         {BackupPath, stored.BackupPath()},
                                         {XMLPath, stored.XMLFilesLocation()}})
        if (folder->Text() != former && !IsUsable(*folder)) return false;
    if (!MayLeaveArchives() || !MayChangePurchasingYear()) return false;
    const bool numbered = NumberPOs->IsChecked(), byJob = POBase->Index() == 1;
    Information.PONumberingBase = numbered ? POBase->Text().left(1) : QStringLiteral(" ");
    Information.PONumberSuffixingJob = numbered && byJob ? POJobPlace->Text().left(1) : QStringLiteral(" ");
    Information.POJobBasedSequencing = short(POJobFirst->Number());
    if (!numbered || byJob) Information.POSystemBasedSequencing = 0;
    if (!numbered || !byJob) Information.POJobBasedSequencing = 0;
    const bool saved = RunInTransaction(CompanyDatabase(), windowTitle(), [this] {
        ControlInfo().Read();
        const QDate formerMonth = ControlInfo().EarliestGLPostingDate(),
                    formerDate = ControlInfo().CompanyDate();
        const int formerCash = ControlInfo().ARCashAccount();
        if (!Information.Save()) throw Abandoned{};
        ControlInfo().Read();
        FollowCashAccount(formerCash);
        if (!KeepTypedBalances(formerMonth, windowTitle())) throw Abandoned{};
        if (ControlInfo().CompanyDate() != formerDate) clsControlInfo::EndOwnSysDate();
    });
    ControlInfo().Read();
    if (!saved) return false;
    Session().CompanyName = ControlInfo().CompanyName();
    Security().Rename(Session().Company, Session().CompanyName);
    return true;
}

static const Command controlInfo("mnuControlInfo", [] {
    HeldLock lock;
    QString reason;
    if (lock.Take(QStringLiteral("J84K2N48"), QString::number(Session().Company), {}, &reason))
        OpenWindow<frmControlInfo>().Lock = std::move(lock);
    else
        AppMsgBox(reason, InformationIcon, QStringLiteral("Control Information"));
});

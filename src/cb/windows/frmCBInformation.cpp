#include "cb/windows/frmCBInformation.h"

#include "ap/clsAPVendor.h"
#include "ap/windows/frmAPVendor.h"
#include "ar/clsARCustomer.h"
#include "ar/windows/frmARCustomer.h"
#include "cb/PaymentRequests.h"
#include "gl/windows/PostingCheck.h"
#include "jc/clsJCJob.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shell/windows/Shell.h"
#include <QPushButton>

frmCBInformation::frmCBInformation() : EntryWindow(QStringLiteral("Contract Billing Information")) {
    RefusalTitle = CBTitle;
    DeleteQuestion = QStringLiteral("Delete this contract?");
    SetUpHeader();
    SetUpLines();
    Body().Note(QStringLiteral("Enter Status: A = Approved in prior request, N = New this period."));
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator)->setFocusPolicy(Qt::ClickFocus);
    ClearEntry();
}

void frmCBInformation::SetUpHeader() {
    Figures.setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred); // the names need the room
    Customer.Key().List(Codes::Customers).ShowName().Check([this] { return CheckCustomer(); });
    Code.Key()
        .List(Codes::Contracts, [this] { return CodeContext{.Customer = Customer.Text()}; })
        .MayBeNew()
        .Entering([this] {
            if (Customer.IsBlank()) Customer.Focus();
        });
    Job.List(Codes::Jobs).ShowName().Check([this] {
        if (Job.IsBlank() || clsJCJob().Read("=", Job.Text())) return true;
        AppMsgBox(QStringLiteral("Job not on file. Use the Add/Edit Job Information to add it."),
                  InformationIcon, CBTitle);
        Job.SetText({});
        return true;
    });
    for (Entry* date : {&Date, &From, &To, &Due}) date->IfBlank(ProcessingDate);
    To.Check([this] {
        ShowSummary();
        return true;
    });
    Project.Size(4).Keys(KeyFilter::UpperCode).As([](const QString& typed) {
        return typed.trimmed().isEmpty() ? QString() : typed.trimmed().rightJustified(4, u'0');
    });
    Architect.List(Codes::Vendors).ShowName().Check([this] {
        const QString code = Architect.Text();
        if (Architect.IsBlank() || clsAPVendor().Read("=", code)) return true;
        const int answer =
            AppMsgBox(code.trimmed() + QStringLiteral(" is not on file. Do you want to add it now?"),
                      YesNo | QuestionIcon, CBTitle);
        Architect.SetText({});
        if (answer == AnswerYes) EnterCode<frmAPVendor>("mnuAPVendors", code);
        return false;
    });
    Application.Size(2).IfBlank([] { return QStringLiteral("1"); });
    for (Entry* rate : {&WIPRate, &MaterialsRate})
        rate->Check([this, rate] {
            const bool isChanged =
                Contract.WIPRetainage() != wipRate || Contract.SMatRetainage() != materialsRate;
            if (isChanged || (rate->IsTouched() && TypesRetainage())) ApplyRates();
            rate->Refresh(); // typed once, it applies once
            return true;
        });
    ToReceivables.Changed([this] {
        RetainageInvoice.SetText(ToReceivables.IsChecked() ? CBInvoiceNumber(Contract.Contract())
                                                           : QString());
    });
    for (Entry* account : {&Receivables, &Cash, &Retained, &Income, &SalesTax})
        account->Check(PostingCheck(*this, *account, "%1 is not a valid Posting Account."));
    Summary.Corrected = [this] {
        Summary.TakePrior(Contract);
        Contract.InitTotals();
        ShowSummary();
    };
}

bool frmCBInformation::CheckCustomer() {
    const QString code = Customer.Text();
    if (Customer.IsBlank() || clsARCustomer().Read("=", code)) return true;
    const int answer =
        AppMsgBox(code.trimmed() + QStringLiteral(" is not on customer file. Do you want to add it now?"),
                  YesNo | QuestionIcon, CBTitle);
    if (answer == AnswerYes) EnterCode<frmARCustomer>("mnuARCustomers", code);
    return false;
}

bool frmCBInformation::OpenEntry() {
    if (!Edit.Open(Customer.Text(), Code.Text())) return false;
    if (clsARCustomer customer; Edit.IsNew() && customer.Read("=", Customer.Text()))
        Contract.Job = customer.Job;
    SetFound(!Edit.IsNew());
    Application.Enable(Edit.IsNew());
    wipRate = Contract.WIPRetainage();
    materialsRate = Contract.SMatRetainage();
    ratesWait = false;
    ShowFields();
    RetainageInvoice.SetText(Contract.LinkToAR() ? CBInvoiceNumber(Contract.Contract()) : QString());
    ShowSummary();
    Lines.TypedFirst = Edit.IsNew() ? nullptr : &Now;
    Lines.Show(
        RecordRows(Line, [this] { return Line.Read(">=", Contract.Customer(), Contract.Contract(), ""); }));
    return true;
}

void frmCBInformation::ClearEntry() {
    EntryWindow::ClearEntry();
    Edit.Close();
    Summary.Clear();
    Balance.Clear();
    RetainageInvoice.Clear();
    ToReceivables.SetChecked(true);
}

void frmCBInformation::ShowSummary() {
    Summary.Show(Contract, ControlInfo().CBBatchDate(), Contract.PeriodTo());
    Balance.SetAmount(Contract.BalanceToFinish);
}

void frmCBInformation::ApplyRates() {
    wipRate = Contract.WIPRetainage();
    materialsRate = Contract.SMatRetainage();
    ratesWait = true;
    if (!Lines.CommitRow() || !ratesWait) return; // once the row is stored, or undone, they apply
    ratesWait = false;
    Edit.ApplyRates();
    ShowSummary();
    Lines.Reload();
}

bool frmCBInformation::SaveEntry() {
    for (const auto& [field, name] : {std::pair{&Receivables, "Receivables"},
                                      {&Cash, "Cash"},
                                      {&Retained, "Retainage"},
                                      {&Income, "Income"},
                                      {&SalesTax, "Sales Tax"}})
        if (!field->Number())
            return Refuse(QStringLiteral("Invalid Account for %1.").arg(QLatin1String(name)), *field);
    for (const auto& [field, name] : {std::pair{&From, "'period from' date"},
                                      {&To, "'period to'"},
                                      {&Due, "due date"},
                                      {&Date, "Contract date"}})
        if (field->IsBlank())
            return Refuse(QStringLiteral("Invalid input. Please enter %1.").arg(QLatin1String(name)), *field);
    if (Contract.PeriodFrom() > Contract.PeriodTo())
        return Refuse(QStringLiteral("The date for 'Period to' can't be earlier than 'Period from'."), To);
    if (Project.IsBlank()) return Refuse(QStringLiteral("Invalid input. Please enter Project No."), Project);
    if (Contract.ApplicationNo() < 1 || Contract.ApplicationNo() > 99)
        return Refuse(QStringLiteral("The application number must be between 1 and 99."), Application);
    if (const Money again = Edit.BilledAgain();
        again &&
        !AskCarefully(
            QStringLiteral(
                "Save the contract anyway?\n\nPrevious work of %1 will be billed again.  If it was billed "
                "already, answer No and enter \"Completed & Stored\" in the column \"Prior\".")
                .arg(again.ToText()))) {
        Summary.PriorCompleted().FocusHere();
        return false;
    }
    return Edit.Save();
}

bool frmCBInformation::DeleteEntry() {
    if (!::AskCarefully(DeleteQuestion, CBTitle)) return false;
    if (Contract.LinkToAR() && Contract.PreviousPayment &&
        !::AskCarefully(
            QStringLiteral("This contract has been processed. To remove it\nYou may delete associated "
                           "Receivable Invoice(s).\nAre you sure you want to delete this contract?"),
            CBTitle))
        return false;
    return Edit.Delete();
}

// The schedule of values

void frmCBInformation::SetUpLines() {
    Item.Check([this] { return CheckItem(); });
    for (GridColumn* amount :
         {&Scheduled, &Previous, &Now, &Stored, &Completed, &ToFinish, &Retainage}) // to see them all
        amount->Characters(10).Fold();
    Percentage.Characters(6);
    Item.Fold();
    Work.Characters(18).Stretch();
    Status.Letters(QStringLiteral("NA"));
    Previous.MayEdit([this] {
        return Item.IsBlank() || !Edit.HasItem(Item.Text(), 0) ||
               AppMsgBox(QStringLiteral("The 'Previous WIP' will be updated automatically after each "
                                        "processing.\nAre you sure you want to change it?"),
                         YesNo | QuestionIcon, CBTitle) == AnswerYes;
    });
    for (GridColumn* amount : {&Scheduled, &Previous, &Now, &Stored})
        amount->Check([this, amount] {
            if (!CheckAmount(*amount)) return false;
            Recalculate(false);
            return true;
        });
    Percentage.Bind([this] { return PercentageText(Line.Figures().Percentage(), 2); }, [](const QString&) {})
        .Check([this] {
            ShowNew();
            Recalculate(true);
            return true;
        });
    const auto figures = [this] {
        return ScheduleFigures{Scheduled.Amount(), Previous.Amount(), Now.Amount(), Stored.Amount()};
    };
    Completed.Shows([figures] { return figures().Completed().ToText(); });
    ToFinish.Shows(
        [figures] { return figures().Scheduled ? figures().Balance().ToText() : Money().ToText(); });
    Retainage.MayEdit([this] { return MayTypeRetainage(); }).Check([this] { return CheckAmount(Retainage); });

    Lines.Deleting = [this](const QList<int>& rows) {
        Money billed;
        for (int row : rows) billed += Edit.BilledOf(Lines.IdOf(row));
        if (!billed)
            return AppMsgBox(rows.size() == 1 ? QStringLiteral("Delete this item?")
                                              : QStringLiteral("Delete these items?"),
                             YesNo | QuestionIcon, CBTitle) == AnswerYes;
        return ::AskCarefully(
            QStringLiteral(
                "Delete anyway?\n\n%1 was billed for this.  The next payment request will credit it.")
                .arg(billed.ToText()),
            CBTitle);
    };
    Lines.StartRow = [this] { Status.SetText(QStringLiteral("N")); };
    Lines.CheckRow = [this] {
        if (!Item.IsBlank()) return EntryGrid::Store;
        if (Work.IsBlank() && Scheduled.Amount().IsZero()) return EntryGrid::Drop;
        AppMsgBox(QStringLiteral("Please enter an item number."), InformationIcon, CBTitle);
        Lines.GoTo(Item);
        return EntryGrid::Refuse;
    };
    Lines.StoringRow = [this](bool isNew) {
        if (!isNew) return true;
        Line.Customer = Contract.Customer;
        Line.Contract = Contract.Contract;
        return true;
    };
    Lines.RowsChanged = [this] {
        Contract.InitTotals();
        ShowSummary();
        if (ratesWait) ApplyRates();
    };
}

bool frmCBInformation::CheckItem() {
    if (Item.IsBlank() || !Edit.HasItem(Item.Text(), Lines.CurrentId())) return true;
    AppMsgBox(QStringLiteral("Item No has been used. Try other numbers."), InformationIcon, CBTitle);
    Item.SetText({});
    return false;
}

// A change order that was approved before the contract came here is told so by hand.
void frmCBInformation::ShowNew() {
    const bool isProcessed = !Lines.IsNewRow() && Line.Processed();
    if (isProcessed || Status.IsBlank()) Status.SetText(QStringLiteral("N"));
}

bool frmCBInformation::CheckAmount(GridColumn& column) {
    ShowNew();
    const Money work = Previous.Amount() + Now.Amount(), budget = Scheduled.Amount().Abs();
    if ((work + Stored.Amount()).Abs() <= budget) return true;
    const QString stored = work.Abs() <= budget
                               ? QStringLiteral("\n\nIts stored materials of %1 count too.  If they have "
                                                "been installed, answer No and lower them first.")
                                     .arg(Stored.Amount().ToText())
                               : QString();
    if (AppMsgBox(
            QStringLiteral("Item %1 is Over Budget. Do you wish to keep input?").arg(Item.Text().trimmed()) +
                stored,
            YesNo | QuestionIcon, CBTitle) == AnswerYes &&
        SupervisorOverride())
        return true;
    column.SetText(column.OldText());
    return false;
}

void frmCBInformation::Recalculate(bool byPercentage) {
    ScheduleFigures line{Scheduled.Amount(), Previous.Amount(), Now.Amount(), Stored.Amount()};
    if (byPercentage) {
        line.Complete(Percentage.Decimal());
        Now.SetAmount(line.WIPThisPeriod);
    } else if (line.Scheduled) {
        Percentage.SetText(PercentageText(line.Percentage(), 2));
    }
    if (!TypesRetainage()) Retainage.SetAmount(line.Retainage(wipRate, materialsRate));
}

bool frmCBInformation::MayTypeRetainage() {
    if (TypesRetainage()) return true;
    if (!Lines.CommitRow() ||
        AppMsgBox(
            QStringLiteral(
                "Manually changing the retainage amounts will reset the retainage rates to zero, and "
                "enable the Variable Retainage Rates Computation. The Payment Summary grid will refresh to "
                "show all changes. To return to the Percentage Computation, enter new global rates. Do you "
                "wish to proceed with this new Method?"),
            YesNo | QuestionIcon, CBTitle) != AnswerYes)
        return false;
    Contract.WIPRetainage = wipRate = 0;
    Contract.SMatRetainage = materialsRate = 0;
    for (Entry* rate : {&WIPRate, &MaterialsRate}) rate->Refresh();
    Contract.InitTotals(); // the items keep their amounts until they are typed over
    ShowSummary();
    return true;
}

static const Command information("mnuCBInformation", [] { OpenWindow<frmCBInformation>(); });

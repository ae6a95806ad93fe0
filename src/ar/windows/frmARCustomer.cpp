#include "ar/windows/frmARCustomer.h"

#include "ar/clsARRecurringInvoice.h"
#include "jc/clsJCJob.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shell/windows/Shell.h"
#include <QTabWidget>

frmARCustomer::frmARCustomer() : EntryWindow(QStringLiteral("Customer")) {
    Edits(Customer, QStringLiteral("M02S1F03"));
    UnavailableText = QStringLiteral("Customer %1 is unavailable.");
    SavedText = QStringLiteral("Last customer entry saved.");
    CancelledText = QStringLiteral("Last customer entry cancelled.");
    DeletedText = QStringLiteral("Last customer entry deleted.");

    Code.Key().Pick([] { return PickCode(Codes::Customers); });
    Job.List(Codes::Jobs, {}, QStringLiteral("Job list is empty.")).ShowName().Check([this] {
        if (Job.IsBlank() || clsJCJob().Read("=", Job.Text())) return true;
        Message(QStringLiteral("This Job is not on file. Please go to Add/Edit Job Information to add it."));
        Job.SetText({});
        return false;
    });
    Job.Corrected([this](const QString&) { FillFromJob(); });
    AddAddress(Contact, "fld",
               {.Address1 = &Customer.Address1,
                .Address2 = &Customer.Address2,
                .City = &Customer.City,
                .State = &Customer.State,
                .Zip = &Customer.Zip,
                .Email = &Customer.Email,
                .Phone = &Customer.Phone1,
                .Fax = &Customer.Fax,
                .Mobile = &Customer.Phone2,
                .Pager = &Customer.Phone3,
                .WebPage = &Customer.URL});
    MakeUserFields(Contact, 1, 5);

    Form& sales = Payments.Beside().Frame(QStringLiteral("Sales"));
    sales.Amount("fldThisYear", QStringLiteral("Invoiced Sales this year"), &Customer.PurchasesThisYear);
    sales.Amount("fldLastYear", QStringLiteral("Invoiced Sales last year"), &Customer.PurchasesLastYear);
    sales.Date("fldLastActivity", QStringLiteral("Last invoice or pmt date"), &Customer.LastActivity);
    Form& notes = Payments.Frame(QStringLiteral("Notes"));
    for (int i = 0; i < 6; ++i)
        notes.Text(("fldNote" + QByteArray::number(i + 1)).constData(), QStringLiteral("%1.").arg(i + 1),
                   &Customer.Note[i]);
    MakeUserFields(Payments, 6, 8);
}

void frmARCustomer::MakeUserFields(Form& page, int first, int last) {
    for (int i = first - 1; i < last; ++i) {
        const QString label = ControlInfo().ARName[i]();
        if (!label.trimmed().isEmpty())
            page.UserDefined(("fldUser" + QByteArray::number(i + 1)).constData(), label,
                             ControlInfo().ARType[i](), &Customer.User[i]);
    }
}

// A customer without a name yet is the job's purchaser.
void frmARCustomer::FillFromJob() {
    clsJCJob job;
    if (!Name.IsBlank() || Job.IsBlank() || !job.Read("=", Job.Text())) return;
    Customer.Name = job.PurchaserName;
    Customer.Address1 = job.PurchaserAddress1;
    Customer.Address2 = job.PurchaserAddress2;
    Customer.City = job.PurchaserCity;
    Customer.State = job.PurchaserState;
    Customer.Zip = job.PurchaserZip;
    Customer.Phone1 = job.PurchaserPhone;
    ShowFields();
}

bool frmARCustomer::OpenEntry() {
    if (!EntryWindow::OpenEntry()) return false;
    Term.Show();
    return true;
}

void frmARCustomer::ClearEntry() {
    EntryWindow::ClearEntry();
    Term.In.SetChecked(true);
    Body().Tabs()->setCurrentIndex(0);
}

bool frmARCustomer::SaveEntry() {
    if (Name.IsBlank()) return Refuse(QStringLiteral("You must enter a name for this customer."), Name);
    if (Term.Chosen().Number() == 0)
        return Refuse(Term.On.IsChecked()
                          ? QStringLiteral("You indicated that payments are due on some day of the month.  "
                                           "You must now enter the day.")
                          : QStringLiteral("You indicated that payments are due after some number of days.  "
                                           "You must now enter the number of days."),
                      Term.Chosen());
    Term.Store();
    // Added again, a customer begins with what is still on file.
    if (!IsFound() && Customer.PurchasesThisYear().IsZero() && Customer.PurchasesLastYear().IsZero())
        Customer.CountSales();
    return Customer.Save();
}

bool frmARCustomer::HasOpenBusiness() {
    if (Customer.UnpaidInvoices())
        Message(QStringLiteral(
            "There are unpaid or partially paid invoices for this Customer.  It cannot be deleted."));
    else if (Customer.UnappliedReceipts())
        Message(QStringLiteral("There are unapplied receipts for this Customer.  It cannot be deleted."));
    else
        return false;
    return true;
}

bool frmARCustomer::DeleteEntry() {
    if (HasOpenBusiness()) return false;
    QString question = QStringLiteral("Delete this Customer?");
    if (const Money retainage = Customer.Retainage())
        question +=
            QStringLiteral("\n\nPaid invoices still show retainage of %1, which the customer may owe.")
                .arg(retainage.ToText());
    QStringList recurring;
    clsARRecurringInvoice row;
    for (const clsARRecurringInvoice& invoice : Each(row, "PrimaryKey", Customer.Customer()))
        recurring << invoice.Invoice().trimmed();
    if (!recurring.isEmpty())
        question += QStringLiteral("\n\nThese recurring invoices are deleted too: ") +
                    recurring.join(QStringLiteral(", "));
    if (!AskCarefully(question) || !SupervisorOverride()) return false;
    // Somebody may have entered an invoice while the questions were answered.
    bool deleted = false;
    return RunInTransaction(CompanyDatabase(), windowTitle(),
                            [&] { deleted = !HasOpenBusiness() && Customer.Delete(); }) &&
           deleted;
}

static const Command customers("mnuARCustomers", [] { OpenWindow<frmARCustomer>(); });

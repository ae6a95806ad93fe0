#include "ap/windows/frmAPVendor.h"

#include "ap/VendorYearEnd.h"
#include "ap/clsAPInvoice.h"
#include "jc/JobUse.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shell/windows/Shell.h"

namespace {

Entry& MakeRate(Form& form, const char* name, const char* label, Field<double>& field) {
    return form.Percent(name, QString::fromLatin1(label), &field, 0, 100);
}

QString PickVendor() {
    if (clsAPVendor().RecordCount() > 0) return PickCode(Codes::Vendors);
    AppMsgBox(QStringLiteral("Vendor list is empty"), InformationIcon, QStringLiteral("Vendor"));
    return {};
}

} // namespace

frmAPVendor::frmAPVendor() : EntryWindow(QStringLiteral("Vendor")) {
    Edits(Vendor, QStringLiteral("M01S1F02"));
    UnavailableText = QStringLiteral("Vendor %1 is unavailable.");
    SavedText = QStringLiteral("Last Vendor entry saved.");
    CancelledText = QStringLiteral("Last Vendor entry cancelled.");
    DeletedText = QStringLiteral("Last Vendor entry deleted.");
    CancelQuestion = QStringLiteral("Cancel this entry");

    Code.Key().Pick(PickVendor);
    MakeRemittance(Body().Page(QStringLiteral("Remittance Address")));
    MakeAlternate(Body().Page(QStringLiteral("Alternate")));
    MakePayments(Body().Page(QStringLiteral("Payments")));
    MakeCarrier(Body().Page(QStringLiteral("Insurance Carrier")));
    MakeInsurance(Body().Page(QStringLiteral("Insurance")));
}

void frmAPVendor::MakeRemittance(Form& page) {
    Name = &page.Text("fldName", QStringLiteral("Name"), &Vendor.Name).Check([this] {
        Caption->Refresh();
        return true;
    });
    AddAddress(page, "fld",
               {.Address1 = &Vendor.Address1,
                .Address2 = &Vendor.Address2,
                .City = &Vendor.City,
                .State = &Vendor.State,
                .Zip = &Vendor.Zip,
                .Contact = &Vendor.Contact,
                .Email = &Vendor.Email,
                .Phone = &Vendor.Phone1,
                .Fax = &Vendor.Fax,
                .Mobile = &Vendor.Phone2,
                .Pager = &Vendor.Phone3,
                .WebPage = &Vendor.URL});
    MakeUserFields(page, 1, 4);
}

void frmAPVendor::MakeAlternate(Form& page) {
    Caption = &page.Display("lblName", QStringLiteral("Name"), &Vendor.Name);
    AddAddress(page, "fldSecond",
               {.Address1 = &Vendor.SecondAddress1,
                .Address2 = &Vendor.SecondAddress2,
                .City = &Vendor.SecondCity,
                .State = &Vendor.SecondState,
                .Zip = &Vendor.SecondZip,
                .Contact = &Vendor.SecondContact,
                .Email = &Vendor.SecondEmail,
                .Phone = &Vendor.SecondPhone1,
                .Fax = &Vendor.SecondFax,
                .Mobile = &Vendor.SecondPhone2,
                .Pager = &Vendor.SecondPhone3});
    MakeUserFields(page, 5, 8);
}

void frmAPVendor::MakePayments(Form& page) {
    Payment = std::make_unique<PaymentTerm>(page.Frame(QStringLiteral("Payments")), "Payment",
                                            QStringLiteral("Due"), Vendor.DaysForPayment, Vendor.PaymentDue);
    Form& discounts = page.Beside().Frame(QStringLiteral("Discounts"));
    MakeRate(discounts, "fldDiscountRate", "Rate", Vendor.DiscountRate);
    Discount = std::make_unique<PaymentTerm>(discounts.Column(), "Discount", QStringLiteral("Expires"),
                                             Vendor.DaysForDiscount, Vendor.DiscountExpires);

    Form& terms = page.Column();
    MakeRate(terms, "fldRetainageRate", "Retainage rate", Vendor.RetainageRate);
    terms.Text("fldFedID", QStringLiteral("Federal ID"), &Vendor.FedID);
    terms.CheckBox("chkSubcontractor", QStringLiteral("Subcontractor"))
        .Bind([this] { return Vendor.Subcontractor() ? QStringLiteral("Yes") : QStringLiteral("No"); },
              [this](const QString& text) { Vendor.Subcontractor(TextToBoolean(text)); });
    terms.CheckBox("chk1099", QStringLiteral("Receive 1099"), &Vendor.Gets1099);

    Form& purchases = page.Beside().Column();
    purchases.Amount("fldThisYear", QStringLiteral("Payments this year"), &Vendor.PurchasesThisYear);
    purchases.Amount("fldLastYear", QStringLiteral("Payments last year"), &Vendor.PurchasesLastYear);
    purchases.Date("fldLastActivity", QStringLiteral("Last activity date"), &Vendor.LastActivity);
    btnResetPurchases = purchases.Button("btnResetPurchases", QStringLiteral("&Reset Purchases"),
                                         [this] { ResetPurchases(); });
}

void frmAPVendor::MakeCarrier(Form& page) {
    page.Text("fldCarrier", QStringLiteral("Insurance carrier"), &Vendor.InsuranceName);
    AddAddress(page, "fldCarrier",
               {.Address1 = &Vendor.InsuranceAddress1,
                .Address2 = &Vendor.InsuranceAddress2,
                .City = &Vendor.InsuranceCity,
                .State = &Vendor.InsuranceState,
                .Zip = &Vendor.InsuranceZip,
                .Contact = &Vendor.InsuranceContact,
                .Email = &Vendor.InsuranceEmail,
                .Phone = &Vendor.InsurancePhone1,
                .Fax = &Vendor.InsuranceFax});
    MakeUserFields(page, 9, 10);
}

void frmAPVendor::MakeInsurance(Form& page) {
    const QString expires =
        QStringLiteral("Enter the date the certificate expires.  If there is no certificate, a past date "
                       "withholds the insurance.");
    Form& labor = page.Frame(QStringLiteral("Workers' Compensation"));
    labor.Date("fldWCExpires", QStringLiteral("Insurance expires"), &Vendor.WorkersCompCertificateExpires)
        .As(DateWithYear)
        .Hint(expires);
    labor.Text("fldWCClass", QStringLiteral("Insurance class"), &Vendor.WCInsuranceClass);
    MakeRate(labor, "fldWCRate", "Withholding rate", Vendor.WCWithholdingRate);
    MakeRate(labor, "fldWCPremium", "Insurance premium rate", Vendor.WCPremiumRate);
    MakeRate(labor, "fldWCLabor", "Percent labor", Vendor.WCLaborPercentage);
    labor.Amount("fldWCWithheld", QStringLiteral("Withheld this year"), &Vendor.WCWithheldThisYear);

    Form& liability = page.Beside().Frame(QStringLiteral("General Liability"));
    liability.Date("fldGLIExpires", QStringLiteral("Insurance expires"), &Vendor.GeneralLiabInsuranceExpires)
        .As(DateWithYear)
        .Hint(expires);
    liability.Text("fldGLIClass", QStringLiteral("Insurance class"), &Vendor.GLIInsuranceClass);
    MakeRate(liability, "fldGLIRate", "Withholding rate", Vendor.GLIWithholdingRate);
    MakeRate(liability, "fldGLIPremium", "Insurance premium rate", Vendor.GLIPremiumRate);
    liability.Amount("fldGLIWithheld", QStringLiteral("Withheld this year"), &Vendor.GLIWithheldThisYear);
}

void frmAPVendor::MakeUserFields(Form& page, int first, int last) {
    for (int i = first - 1; i < last; ++i) {
        const QString label = ControlInfo().APName[i]();
        if (!label.trimmed().isEmpty())
            page.UserDefined(("fldUser" + QByteArray::number(i + 1)).constData(), label,
                             ControlInfo().APType[i](), &Vendor.User[i]);
    }
}

bool frmAPVendor::OpenEntry() {
    if (!EntryWindow::OpenEntry()) return false;
    Payment->Show();
    Discount->Show();
    return true;
}

void frmAPVendor::ClearEntry() {
    EntryWindow::ClearEntry();
    Payment->In.SetChecked(true);
    Discount->In.SetChecked(true);
    Body().Tabs()->setCurrentIndex(0);
}

void frmAPVendor::EnableEntry(bool isOpen) {
    EntryWindow::EnableEntry(isOpen);
    Body().Tabs()->tabBar()->setEnabled(isOpen);
    btnResetPurchases->setEnabled(isOpen);
}

bool frmAPVendor::SaveEntry() {
    if (Name->IsBlank()) return Refuse(QStringLiteral("You must enter a name for this Vendor."), *Name);
    const QString dayMissing = QStringLiteral(
        "You indicated that %1 are due on some day of the month.  You must now enter the day.");
    if (!Payment->Store()) return Refuse(dayMissing.arg(QStringLiteral("payments")), Payment->Day);
    if (!Discount->Store()) return Refuse(dayMissing.arg(QStringLiteral("discounts")), Discount->Day);
    clsAPVendor other;
    if (other.ReadByName("=", Vendor.Name()) && other.Vendor() != Vendor.Vendor())
        return Refuse(QStringLiteral("That vendor name has already been used by vendor %1.\nPlease choose a "
                                     "different name for this vendor.")
                          .arg(other.Vendor().trimmed()),
                      *Name);
    if (!Vendor.Subcontractor()) Vendor.Subcontractor(false); // a new vendor has no type yet
    // Added again, a vendor begins with what is still on file.
    const bool counts =
        !IsFound() && Vendor.PurchasesThisYear().IsZero() && Vendor.PurchasesLastYear().IsZero();
    return RunInTransaction(CompanyDatabase(), windowTitle(), [&] {
        if (!Vendor.Save()) throw Abandoned{};
        if (counts) clsAPVendor::ResetPurchases(Vendor.Vendor());
    });
}

bool frmAPVendor::HasOpenBusiness() {
    if (Vendor.TransactionsPending())
        Message(QStringLiteral("There are invoice transactions waiting to be processed for this Vendor.  It "
                               "cannot be deleted."));
    else if (!Vendor.PayableInvoices().isEmpty())
        Message(QStringLiteral(
            "There are unpaid or partially paid invoices for this Vendor.  It cannot be deleted."));
    else if (!clsAPInvoice().WithRetainage(Vendor.Vendor()).isEmpty())
        Message(QStringLiteral("Retainage is still owed to this Vendor.  It cannot be deleted."));
    else
        return false;
    return true;
}

bool frmAPVendor::DeleteEntry() {
    if (HasOpenBusiness()) return false;
    if (const QString years = YearsWithPayments(Vendor.Vendor()).join(QStringLiteral(" and "));
        !years.isEmpty() &&
        Message(QStringLiteral("There are checks or payment totals on file for %1.\nYou will need to keep "
                               "this vendor on file until you print a 1099 for %1.\n\nHave you printed a "
                               "1099 for this vendor?")
                    .arg(years),
                YesNo | QuestionIcon) != AnswerYes)
        return false;
    if (!AskCarefully(QStringLiteral("Delete this Vendor?") + VendorUse(Vendor.Vendor())) ||
        !SupervisorOverride())
        return false;
    // Somebody may have entered an invoice while the questions were answered.
    bool deleted = false;
    return RunInTransaction(CompanyDatabase(), windowTitle(),
                            [&] { deleted = !HasOpenBusiness() && Vendor.Delete(); }) &&
           deleted;
}

bool frmAPVendor::MayResetPurchases() {
    const QString question =
        QStringLiteral("Recalculate 'Payments this year' and 'Payments last year' for this vendor and all "
                       "other vendors by totaling checks written to each vendor.");
    const QString left = QStringLiteral(
        "\n\nChecks removed from the books and payments made before you began here don't count.");
    const QStringList lowered = Vendor.LoweredByReset();
    if (lowered.isEmpty()) return Message(question + left, OKCancel | QuestionIcon) == AnswerOK;
    return AskCarefully(
        FirstLines(question + QStringLiteral("  These totals, and their 1099s, will be lower:"), lowered) +
        left);
}

void frmAPVendor::ResetPurchases() {
    if (!MayResetPurchases()) return;
    if (!clsAPVendor::ResetPurchases()) return;
    // The new totals are read, not typed: saving them would undo what is posted meanwhile.
    clsAPVendor typed;
    typed.Assign(Vendor);
    QList<size_t> changes;
    for (size_t i = 0; i < Vendor.Fields().size(); ++i) {
        const FieldBase* field = Vendor.Fields()[i];
        const bool isTotal = field == &Vendor.PurchasesThisYear || field == &Vendor.PurchasesLastYear;
        if (field->IsSet() && !(IsFound() && isTotal)) changes.append(i);
    }
    if (!IsFound() || !Vendor.Read("=")) Vendor.AddNew();
    for (size_t i : changes) Vendor.Fields()[i]->Set(typed.Fields()[i]->Get());
    ShowFields();
    SetChanged();
}

static const Command vendors("mnuAPVendors", [] { OpenWindow<frmAPVendor>(); });

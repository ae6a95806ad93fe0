#include "ap/APInvoiceEdit.h"

#include "ap/APLibrary.h"
#include "ap/EndedOrder.h"
#include "ap/RemovePaidItems.h"
#include "ap/clsAPCheck.h"
#include "gl/clsGLAccount.h"
#include "jc/clsJCCategory.h"
#include "po/clsPOPendingLine.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/values/Spread.h"

namespace {

const QString Title = QStringLiteral("Invoice or Credit Memo");
const QString DeleteTitle = QStringLiteral("Delete");
const QString PaidTooMuch = QStringLiteral("\n\nSee \"A vendor was paid too much\" in the help.");
constexpr int WarningDays = 45;

bool IsBlank(const QString& text) {
    return text.trimmed().isEmpty();
}

void Say(const QString& text, const QString& title = Title) {
    AppMsgBox(text, InformationIcon, title);
}

bool Confirm(const QString& text, int flags, const QString& title) {
    return AppMsgBox(text, YesNo | flags, title) == AnswerYes;
}

using Fields = QList<const FieldBase*>;

void NegateAmounts(const Record& row, const Fields& kept = {}) {
    for (FieldBase* field : row.Fields())
        if (auto* amount = dynamic_cast<Field<Money>*>(field); amount && !kept.contains(field))
            *amount = -(*amount)();
}

// Between the signs in which a credit memo is shown and stored. Its quantities have a sign, unit costs have none.
void Negate(clsAPInvoice& invoice) {
    NegateAmounts(invoice);
    for (const clsAPPayment& payment : invoice.Payments()) NegateAmounts(payment);
    for (clsAPLine& line : invoice.Lines()) {
        NegateAmounts(line, {&line.LineUnitCost, &line.POUnitCost});
        for (Field<double>* number : {&line.LineQuantity, &line.POSalesTax, &line.POFreight})
            *number = -(*number)();
        for (const clsAPJCPayment& payment : line.Payments()) NegateAmounts(payment);
    }
}

bool IsCreditMemo(const clsAPInvoice& invoice) {
    const Money payable = invoice.AdjustedNet();
    return payable < Money() || (payable.IsZero() && invoice.Gross() < Money());
}

void Copy(clsAPInvoice& from, clsAPInvoice& to) {
    to.Assign(from);
    for (const clsAPPayment& payment : from.Payments()) to.Payments.Add().Assign(payment);
    for (clsAPLine& line : from.Lines()) {
        clsAPLine& copy = to.Lines.Add();
        copy.Assign(line);
        for (const clsAPJCPayment& payment : line.Payments()) copy.Payments.Add().Assign(payment);
    }
}

QString CertificateWarning(const QString& name, const QDate& expires, const clsAPInvoice& invoice,
                           Money withheld, double rate) {
    if (!expires.isValid() && rate != 0 && !withheld)
        return name + QStringLiteral(" certificate is missing.");
    const QDate invoiceDate = invoice.InvoiceDate();
    if (HasExpired(expires, invoiceDate)) return name + QStringLiteral(" certificate has expired.");
    if (withheld && expires.isValid() && invoice.Operation() == clsAPInvoice::Add)
        return QStringLiteral("%1 certificate is valid, but %2 is withheld.").arg(name, withheld.ToText());
    const qint64 days = invoiceDate.isValid() && expires.isValid() ? invoiceDate.daysTo(expires) : -1;
    if (days < 0 || days > WarningDays) return {};
    if (days == 1) return name + QStringLiteral(" certificate expires tomorrow.");
    return name + QStringLiteral(" certificate expires in %1 days.").arg(days);
}

// What an invoice says and pays, line by line, whichever copy it is. What follows from that, such as the lines' shares of
// a discount, may differ by cents once something else stood there, so only what somebody can type makes a difference.
QList<Values> ContentOf(clsAPInvoice& invoice) {
    const TableLayout::Names& key = invoice.Layout().Indexes[0].Columns; // of its rows too
    QList<Values> content;
    const auto add = [&](const Record& row, const Fields& left) {
        Values values;
        for (const FieldBase* field : row.Fields())
            if (!key.contains(field->Name()) && !left.contains(field)) values << field->Get();
        content << values;
    };
    add(invoice, {&invoice.Operation, &invoice.Paid, &invoice.EnteredBy, &invoice.EnteredAt,
                  &invoice.DateProcessed, &invoice.DiscountRate, &invoice.DiscountRateEntered,
                  &invoice.RetainageRate, &invoice.RetainageRateEntered});
    for (const clsAPPayment& payment : invoice.Payments()) add(payment, {});
    for (clsAPLine& line : invoice.Lines()) {
        add(line, {&line.Line, &line.LineQuantity, &line.WCGLI, &line.DiscountAmount, &line.RetainageAmount,
                   &line.RetainageReleased, &line.POSalesTax, &line.POFreight});
        content.last() << FNR(line.LineQuantity(), 5); // as it is shown
        for (const clsAPJCPayment& payment : line.Payments())
            add(payment, {&payment.Line, &payment.Discount});
    }
    return content;
}

// More than the line charges, or for a negative line less.
bool IsOverpaid(Money amount, Money paid) {
    return amount < Money() ? paid < amount : paid > amount;
}

// From the save on nobody else can take the number of a check that the invoice names.
void ReserveCheck(const clsAPPayment& payment) {
    clsAPCheck check;
    const bool isTaken =
        check.Read("=", payment.Check())
            ? !IsBlank(check.Vendor()) && check.Vendor() != payment.Vendor()
            : CheckNumberInUse(payment.Check(), false) && // by payroll since it was typed
                  !clsAPPayment().ReadByCheck("=", payment.Check(), payment.Vendor(), payment.Invoice());
    if (isTaken) {
        Say(QStringLiteral("Check %1 has already been written.  Please choose a different check number.")
                .arg(payment.Check()));
        throw Abandoned{};
    }
    ClaimCheck(payment);
}

} // namespace

// Opening

bool APInvoiceEdit::Open(const QString& vendor, const QString& typed, const QString& purchaseOrder) {
    Close();
    const QString number = NormalizeInvoiceCode(typed), order = FormatKey(purchaseOrder, 10);
    if (number.isEmpty() || NormalizeVendorCode(vendor).isEmpty()) return false;
    QString reason;
    if (!lock.Take(QStringLiteral("M01S1F01B"), NormalizeVendorCode(vendor), number, &reason)) {
        Say(reason);
        return false;
    }
    if (!Vendor.Read("=", vendor)) {
        Say(vendor.trimmed() + QStringLiteral(" is not in this company's list of Vendors."));
        Close();
        return false;
    }
    loaded = StoredInvoice(Vendor.Vendor(), number);
    if (Invoice.Read("=", Vendor.Vendor(), number, clsAPInvoice::Pending)) {
        if (!order.isEmpty() && Invoice.PO() != order) {
            QString problem = QStringLiteral("Invoice %1 is associated with PO %2")
                                  .arg(number.trimmed(), Invoice.PO().trimmed());
            if (Invoice.Operation() == clsAPInvoice::Remove)
                problem += QStringLiteral(".  It is waiting to be deleted: process that first.");
            AppMsgBox(problem);
            Close();
            return false;
        }
        state = Invoice.Operation() == clsAPInvoice::Remove ? WaitingDeletion : Waiting;
    } else if (Invoice.Read("=", Vendor.Vendor(), number, clsAPInvoice::Processed)) {
        Invoice.MakePending(clsAPInvoice::Change);
        state = Processed;
    } else {
        Invoice.Begin(Vendor, number);
        state = New;
    }
    open = true;
    wasHeld = Invoice.IsHoldUsedUp();
    if (wasHeld) Invoice.Hold = false;
    Invoice.SignOrderCharges();
    clsAPInvoice processed;
    if (processed.Read("=", Vendor.Vendor(), number, clsAPInvoice::Processed)) {
        withheld = processed.Insurance();
        if (IsCreditMemo(processed))
            withheld = {-withheld->Net, -withheld->WorkersComp, -withheld->Liability};
    }
    CreditMemo = IsCreditMemo(Invoice);
    if (CreditMemo)
        for (clsAPInvoice* shown : {&Invoice, &processed}) Negate(*shown);
    KeepTaken(TakenBy(processed));
    opened = Invoice.Insurance();
    unpaid = Unpaid();
    if (!Invoice.InvoiceDate().isValid()) Invoice.InvoiceDate = ControlInfo().SysDate();
    highestLine = short(Invoice.NextLineNumber() - 1);
    computedFrom = CurrentBasis();
    return true;
}

void APInvoiceEdit::Close() {
    Invoice.AddNew();
    CreditMemo = open = wasHeld = completesOrder = false;
    state = New;
    Place = Nowhere;
    loaded.clear();
    ordered.clear();
    lumpSums.clear();
    withheld.reset();
    takenAtEntry = {};
    lastFollowed.clear();
    lock.Release();
}

void APInvoiceEdit::DrawOn(APOrderInvoice& drawn) {
    drawn.Fill(Invoice, Vendor);
    completesOrder = drawn.IsLast;
    ordered = drawn.Billable();
    CreditMemo = drawn.Total() < Money(); // goods that go back
    if (CreditMemo) Negate(Invoice);
    highestLine = short(Invoice.NextLineNumber() - 1);
    computedFrom = CurrentBasis();
}

bool APInvoiceEdit::IsChange() const {
    return state == Waiting &&
           clsAPInvoice().Read("=", Invoice.Vendor(), Invoice.Invoice(), clsAPInvoice::Processed);
}

QString APInvoiceEdit::StateWarning() const {
    if (state == Waiting) return QStringLiteral("This invoice is waiting to be Processed.");
    if (state == WaitingDeletion)
        return QStringLiteral("This invoice will be deleted during the next Process.");
    // Vendors who begin their numbers anew have others of that number, which are no change of it.
    if (state == Processed)
        return QStringLiteral("This invoice is %1.  For a different one, enter a new number.")
            .arg(Invoice.Paid() ? QStringLiteral("paid") : QStringLiteral("processed"));
    return {};
}

QString APInvoiceEdit::WorkersCompWarning() const {
    return CertificateWarning(QStringLiteral("Worker's Comp"), Vendor.WorkersCompCertificateExpires(),
                              Invoice, Invoice.WorkersComp(), Vendor.WCWithholdingRate());
}

QString APInvoiceEdit::GeneralLiabilityWarning() const {
    return CertificateWarning(QStringLiteral("General Liability"), Vendor.GeneralLiabInsuranceExpires(),
                              Invoice, Invoice.GeneralLiability(), Vendor.GLIWithholdingRate());
}

// Amounts

APInvoiceEdit::Basis APInvoiceEdit::CurrentBasis() const {
    const auto entered = [](bool byRate, double rate, Money amount) {
        return byRate ? FNR(rate, 2) : amount.ToDouble();
    };
    Basis now;
    now.Total = Invoice.Gross() + Invoice.Adjustment();
    now.Adjustment = Invoice.Adjustment();
    now.Net = Invoice.NetAmount();
    now.DiscountAmount = Invoice.DiscountAmount();
    now.IsBelowZero = IsBelowZero();
    now.RetainageByRate = Invoice.RetainageRateEntered();
    now.DiscountByRate = Invoice.DiscountRateEntered();
    now.Retainage = entered(now.RetainageByRate, Invoice.RetainageRate(), Invoice.RetainageAmount());
    now.Discount = entered(now.DiscountByRate, Invoice.DiscountRate(), Invoice.DiscountAmount());
    return now;
}

void APInvoiceEdit::Recalculate() {
    Money goods;
    if (!Invoice.PO().isEmpty())
        for (const clsAPLine& line : Invoice.Lines())
            goods += line.Drawn().Goods - (line.RetainageReleased() ? line.RetainageAmount() : Money());
    Invoice.Gross = goods < Money() ? -Invoice.Gross().Abs() : Invoice.Gross().Abs();
    Compute();
}

bool APInvoiceEdit::IsBelowZero() const {
    return !Invoice.PO().isEmpty() && Invoice.Gross() + Invoice.Adjustment() < Money();
}

void APInvoiceEdit::FollowSign() {
    if (!IsBelowZero()) return;
    CreditMemo = !CreditMemo;
    Negate(Invoice);
    for (auto* payments : {&takenAtEntry.Payments, &lastFollowed})
        for (Taken::Payment& payment : *payments) payment = {-payment.Amount, -payment.Discount};
    if (auto& discount = takenAtEntry.InvoiceDiscount) discount = -*discount;
    computedFrom = CurrentBasis();
}

void APInvoiceEdit::Compute() {
    const Money discount = Invoice.DiscountAmount();
    for (Field<Money>* amount :
         {&Invoice.RetainageAmount, &Invoice.WorkersComp, &Invoice.GeneralLiability, &Invoice.DiscountAmount})
        *amount = IsBelowZero() ? -(*amount)().Abs() : (*amount)().Abs();
    if (discount == computedFrom.DiscountAmount && IsBelowZero() == computedFrom.IsBelowZero)
        Invoice.DiscountAmount = discount; // voids may have left a few cents of it below zero

    Basis now = CurrentBasis();
    if (now.Total != computedFrom.Total || now.RetainageByRate != computedFrom.RetainageByRate ||
        now.Retainage != computedFrom.Retainage)
        Invoice.ComputeRetainage();
    const Money net = Invoice.NetAmount();
    if (!Invoice.PO().isEmpty() && now.Adjustment != computedFrom.Adjustment)
        SpreadAdjustment(now.Adjustment - computedFrom.Adjustment, net - computedFrom.Net);
    if (net != computedFrom.Net && net == opened.Net) { // a slip was corrected
        Invoice.WorkersComp = opened.WorkersComp;
        Invoice.GeneralLiability = opened.Liability;
    } else if (net != computedFrom.Net && withheld) {
        Invoice.FollowWithheld(*withheld, Vendor);
    } else if (net != computedFrom.Net) {
        Invoice.Withhold(Vendor);
    }
    if (net != computedFrom.Net || now.DiscountByRate != computedFrom.DiscountByRate ||
        now.Discount != computedFrom.Discount)
        Invoice.ComputeDiscount();
    FollowDiscount();
    computedFrom = CurrentBasis();
}

// What the payments take of the discount
//
// An invoice of 1,000.00 is paid by two checks of 490.00:
//
//                               discount   taken by each   takenAtEntry
//   1. The discount is typed.      20.00
//   2. Half is paid.               20.00   10.00           10.00 of 20.00
//   3. The discount is lowered.     5.00    5.00           10.00 of 20.00
//   4. It is put back.             20.00   10.00           10.00 of 20.00
//   5. The rest is paid.           20.00   10.00, 10.00    10.00, 10.00 of 20.00
//
// It is the same when the invoice is saved and opened again after each step. After the third one a processed invoice
// still tells what was taken at entry (KeepTaken). A new one doesn't: its check takes its share of the discount that is
// put back (Follow).

APInvoiceEdit::Taken APInvoiceEdit::TakenBy(clsAPInvoice& invoice) {
    Taken taken{.Payments = {}, .InvoiceDiscount = invoice.DiscountAmount()};
    for (const clsAPPayment& payment : invoice.Payments())
        taken.Payments[payment.Check()] = {payment.Amount(), payment.Discount()};
    return taken;
}

// The payments with what they take of the present discount, by what they took when they were entered
QMap<int, APInvoiceEdit::Taken::Payment> APInvoiceEdit::Follow(const Taken& atEntry) {
    QMap<int, Taken::Payment> now = TakenBy(Invoice).Payments;
    Money before;
    for (auto payment = now.begin(); payment != now.end(); ++payment) {
        if (const auto known = atEntry.Payments.constFind(payment.key());
            known != atEntry.Payments.cend() && known->Amount == payment->Amount)
            payment->Discount = known->Discount;
        before += payment->Discount;
    }
    const Money discount = Invoice.DiscountAmount();
    Money all = Invoice.UnpaidBalance() ? Within(before, discount) : discount;
    // A new invoice has no processed one to tell what a slip has cut off: its payments then take their share.
    if (Invoice.Operation() == clsAPInvoice::Add && atEntry.InvoiceDiscount == before && all == before)
        all = ShareOf(discount, Invoice.AmountPaid(), Invoice.AdjustedNet()).Rounded();
    if (atEntry.InvoiceDiscount == discount || all == before) return now;
    Spread shares(all, before ? before : Invoice.AmountPaid());
    for (Taken::Payment& payment : now)
        payment.Discount = shares.Next(before ? payment.Discount : payment.Amount);
    return now;
}

// Where the payments have followed a change already, what they took before it counts: a discount that is put back
// brings that back too.
void APInvoiceEdit::KeepTaken(const Taken& former) {
    const Taken now = TakenBy(Invoice);
    Taken before = now;
    bool isSame = now.Payments.size() == former.Payments.size();
    for (auto payment = before.Payments.begin(); payment != before.Payments.end(); ++payment)
        if (const auto known = former.Payments.constFind(payment.key());
            known != former.Payments.cend() && known->Amount == payment->Amount)
            *payment = *known;
        else
            isSame = false;
    before.InvoiceDiscount = isSame ? former.InvoiceDiscount : std::nullopt;
    const bool hasFollowed = (isSame || before.Payments != now.Payments) && Follow(before) == now.Payments;
    takenAtEntry = hasFollowed ? before : now;
    lastFollowed = now.Payments;
}

void APInvoiceEdit::FollowDiscount() {
    if (TakenBy(Invoice).Payments != lastFollowed) KeepTaken(takenAtEntry);
    lastFollowed = Follow(takenAtEntry);
    for (clsAPPayment& payment : Invoice.Payments()) {
        const Money discount = lastFollowed[payment.Check()].Discount;
        if (payment.Discount() == discount) continue;
        payment.Discount = discount;
        Spread shares(discount, payment.Amount());
        for (clsAPLine& line : Invoice.Lines())
            for (clsAPJCPayment& part : line.Payments())
                if (part.Check() == payment.Check())
                    part.Discount = line.Account() ? shares.Next(part.Amount())
                                                   : ShareOf(discount, part.Amount(), payment.Amount());
    }
}

void APInvoiceEdit::FollowDate(const QDate& former) {
    const QDate date = Invoice.InvoiceDate();
    for (const auto& [field, term] : {std::pair(&Invoice.DiscountExpires, clsAPVendor::DiscountTerm),
                                      {&Invoice.PayDate, clsAPVendor::PaymentTerm}})
        if ((*field)() == Vendor.DefaultDate(former, term)) *field = Vendor.DefaultDate(date, term);
    if (Invoice.Operation() != clsAPInvoice::Add) return;
    const auto follow = [&](Field<Money>& withheld, const QDate& expires, Money premium) {
        const auto on = [&](const QDate& day) { return HasExpired(expires, day) ? premium : Money(); };
        if (withheld() == on(former)) withheld = on(date);
    };
    const Money net = Invoice.NetAmount();
    follow(Invoice.WorkersComp, Vendor.WorkersCompCertificateExpires(), Vendor.WorkersComp(net));
    follow(Invoice.GeneralLiability, Vendor.GeneralLiabInsuranceExpires(), Vendor.GLI(net));
}

void APInvoiceEdit::SpreadAdjustment(Money change, Money netChange) {
    const bool isFree =
        std::ranges::none_of(Invoice.Lines(), [](const auto& line) { return bool(line.Drawn().Goods); });
    QList<Money> parts; // of free goods what they bear already
    for (const clsAPLine& line : Invoice.Lines()) parts << (isFree ? line.Billed() : line.Drawn().Goods);
    Spread shares(change, parts), netShares(netChange, parts);
    for (clsAPLine& line : Invoice.Lines()) {
        const Money part = parts.takeFirst(), share = shares.Next(part), net = netShares.Next(part);
        line.Amount = line.Amount() + net;
        line.RetainageAmount = line.RetainageAmount() + share - net;
        const double tax = line.POSalesTax(), freight = line.POFreight(), added = share.ToDouble();
        const bool isFreight = shares.IgnoresSigns() || tax * freight < 0 || tax + freight == 0;
        const double addedTax = isFreight ? 0 : FNR(added * tax / (tax + freight), 2);
        line.POSalesTax = FNR(tax + addedTax, 2);
        line.POFreight = FNR(freight + added - addedTax, 2);
    }
}

// Lines

QList<qint64> APInvoiceEdit::LinesAfter(qint64 number, int count) {
    QList<qint64> numbers;
    bool found = number == 0;
    for (const clsAPLine& line : Invoice.Lines()) {
        if (numbers.size() == count) break;
        if (found) numbers << line.Line();
        found = found || line.Line() == number;
    }
    return numbers;
}

clsAPLine* APInvoiceEdit::Line(qint64 number) {
    for (clsAPLine& line : Invoice.Lines())
        if (line.Line() == number) return &line;
    return nullptr;
}

clsAPLine& APInvoiceEdit::EmptyLine() {
    emptyLine.AddNew();
    return emptyLine;
}

qint64 APInvoiceEdit::StoreLine(qint64 number) {
    clsAPLine* line = &emptyLine;
    if (number == 0) {
        emptyLine.Vendor = Invoice.Vendor();
        emptyLine.Invoice = Invoice.Invoice();
        emptyLine.Line = ++highestLine;
    } else if (line = Line(number); !line) {
        return 0;
    }
    if (IsBlank(line->Job())) { // it has no cost, and keeps no retainage
        line->Category = "";
        line->Class = "";
        line->RetainageAmount = Money();
    }
    if (number == 0) Invoice.Lines.Add().Assign(emptyLine);
    return line->Line();
}

bool APInvoiceEdit::RemoveLine(qint64 number) {
    const clsAPLine* line = Line(number);
    if (!line) return false;
    if (line->PaymentAmount()) {
        Say(QStringLiteral("You can't delete a line that has been paid.  Please delete the check first."));
        return false;
    }
    Invoice.Lines().remove_if([&](const clsAPLine& each) { return &each == line; });
    return true;
}

Money APInvoiceEdit::GeneralLedgerTotal() {
    Money total;
    for (const clsAPLine& line : Invoice.Lines())
        if (line.Account()) total += line.Amount();
    return total;
}

Money APInvoiceEdit::JobCostTotal() {
    Money total;
    for (const clsAPLine& line : Invoice.Lines())
        if (!IsBlank(line.Job())) total += line.Amount();
    return total;
}

Money APInvoiceEdit::CostChange(const clsAPLine& line, double quantity, Money unitCost) const {
    clsPOPendingLine ordered; // an empty one multiplies too
    ordered.Read("=", Invoice.PO(), line.LineNo());
    Money cost = ordered.CostOf(MeantQuantity(quantity, line.LineQuantity()), unitCost);
    Money former = ordered.CostOf(line.LineQuantity(), line.LineUnitCost());
    if (cost && !former)
        former = line.Drawn().Goods; // a lump sum, whose amount both give anew
    else if (former && !cost)
        cost = lumpSums.value(line.Line()); // a slip, undone
    return cost - former;
}

Money APInvoiceEdit::OrderLineAmount(qint64 number, double quantity, Money unitCost) {
    const clsAPLine* line = Line(number);
    if (!line) return {};
    const Money change = CostChange(*line, quantity, unitCost);
    if (!change) return line->Amount();
    const Money total = Invoice.Gross() + Invoice.Adjustment() + change;
    const Money retained = Invoice.RetainageRateEntered() ? total.Times(Invoice.RetainageRate() / 100)
                                                          : Invoice.RetainageAmount();
    return line->Amount() + change - (retained - Invoice.RetainageAmount());
}

void APInvoiceEdit::ChangeOrderLine(qint64 number, double quantity, Money unitCost) {
    clsAPLine* line = Line(number);
    if (!line) return;
    const Money net = Invoice.NetAmount(), change = CostChange(*line, quantity, unitCost);
    if (FNR(line->LineQuantity(), 5) == 0) lumpSums[line->Line()] = line->Drawn().Goods;
    Invoice.Gross = Invoice.Gross() + change;
    Compute();
    const Money netChange = Invoice.NetAmount() - net;
    line->Amount = line->Amount() + netChange;
    line->RetainageAmount = line->RetainageAmount() + change - netChange;
    line->LineQuantity = MeantQuantity(quantity, line->LineQuantity());
    line->LineUnitCost = unitCost;
}

APInvoiceEdit::LineCheck APInvoiceEdit::CheckLine(const APLineEntry& line, qint64 number) {
    if (!line.Amount && !line.Account && IsBlank(line.Class)) return EmptyRow;
    const clsAPLine* stored = Line(number);
    const Money paid = stored ? stored->PaymentAmount() : Money();
    QString problem;
    if (!line.Account && (IsBlank(line.Job) || IsBlank(line.Class)))
        problem = QStringLiteral("You must enter GL and/or JC information.  Changes not saved.");
    else if (!line.Amount)
        problem = QStringLiteral("Cannot save this line without an amount.  Changes not saved.");
    else if (!IsBlank(line.Job) && (IsBlank(line.Category) || IsBlank(line.Class)))
        problem = QStringLiteral("Incomplete Job information.  Changes not saved.");
    if (!problem.isEmpty()) {
        Say(problem, QStringLiteral("Invoice Line Validation"));
        return RefusedLine;
    }
    if (IsOverpaid(line.Amount, paid) && line.Amount != stored->Amount()) {
        problem =
            QStringLiteral("The line amount cannot be less than the amount paid, %1.").arg(paid.ToText());
        if (Invoice.PO().isEmpty()) // else it takes no new lines
            problem +=
                QStringLiteral("\n\nTo charge a part of it to another job, press Esc and add a line for that "
                               "part first.  Then move its part of the check to that line under \"Apply "
                               "Payments\", and lower this one.");
        problem += PaidTooMuch;
        AppMsgBox(problem);
        return RefusedLine;
    }
    return GoodLine;
}

QString APInvoiceEdit::DefaultClass(const APLineEntry& line) const {
    return IsBlank(line.Job) || IsBlank(line.Category) ? QString() : Vendor.CostClass();
}

Money APInvoiceEdit::DefaultAmount(const APLineEntry& line) {
    if (line.Account) return Invoice.NetAmount() - GeneralLedgerTotal();
    return IsBlank(line.Job) ? Money() : Invoice.NetAmount() - JobCostTotal();
}

bool APInvoiceEdit::IsOverBudget(const APLineEntry& line, qint64 number) {
    clsJCCategory category;
    if (!ControlInfo().JCBudgetCheck() || IsBlank(line.Job) || IsBlank(line.Category) ||
        IsBlank(line.Class) || !line.Amount || !category.Read("=", line.Job, line.Category))
        return false;
    const clsAPLine* stored = Line(number);
    const Money change = AsStored(line.Amount) - (stored ? AsStored(stored->Amount()) : Money());
    clsPOPendingLine ordered; // what was ordered has been held against the budget
    if (stored && stored->LineNo() && ordered.Read("=", Invoice.PO(), stored->LineNo()) &&
        ordered.NetAmount() >= ordered.NetInvoiced() + change)
        return false;
    // On another category before, the line is new to this one.
    const bool isMoved =
        stored && (stored->Job() != category.Job() || stored->Category() != category.Category());
    const Money costs = category.Actual() + (isMoved ? AsStored(line.Amount) : change);
    const Money budget = category.Budget();
    return (budget > Money() && costs > budget) || (budget < Money() && costs < budget);
}

// Saving

// Another user's process, check run or void may have been at this invoice; what is saved now would undo it.
void APInvoiceEdit::RequireUnchanged() const {
    const bool hasVendor = clsAPVendor().Read("=", Invoice.Vendor());
    if (hasVendor && StoredInvoice(Invoice.Vendor(), Invoice.Invoice()) == loaded) return;
    Say(!hasVendor
            ? QStringLiteral("Vendor %1 has been deleted.  Nothing was saved.\nPlease add the vendor again, "
                             "or cancel this entry.")
                  .arg(Invoice.Vendor().trimmed())
            : QStringLiteral("This invoice was processed, paid or changed since you opened it.  Nothing was "
                             "saved.\nPlease cancel this entry and open the invoice again."));
    throw Abandoned{};
}

bool APInvoiceEdit::Refuse(Places place, const QString& text, const QString& title) {
    Place = place;
    Say(text, title.isEmpty() ? Title : title);
    return false;
}

// A paid invoice stays one, and a paid credit memo too: its check was written for that. An order's invoice that falls
// below zero by its lines leaves the check as it is.
bool APInvoiceEdit::MayConvert() {
    clsAPInvoice processed;
    if (!processed.Read("=", Invoice.Vendor(), Invoice.Invoice(), clsAPInvoice::Processed)) return true;
    const bool wasCreditMemo = IsCreditMemo(processed);
    QMap<int, Money> paid;
    for (const clsAPPayment& payment : Invoice.Payments()) paid[payment.Check()] = AsStored(payment.Amount());
    for (const clsAPPayment& payment : processed.Payments()) {
        const Money before = payment.Amount(), now = paid.value(payment.Check());
        const bool isTurned = Invoice.PO().isEmpty() ? CreditMemo != wasCreditMemo
                                                     : now && (now < Money()) != (before < Money());
        if (!before || !isTurned) continue;
        const QString kinds[] = {QStringLiteral("invoice"), QStringLiteral("credit memo")};
        const Money total = (processed.Gross() + processed.Adjustment()).Abs() +
                            (Invoice.Gross() + Invoice.Adjustment()).Abs();
        return Refuse(ApplyPayments,
                      QStringLiteral("Converting this %1 to %2 %3 would change the amount of check %4 to "
                                     "%5.\nPlease void check %4 before converting this %1 to %2 %3.\n\nIf "
                                     "the vendor has the check, press \"Cancel\", and enter %2 %3 for %6 "
                                     "under a new number.")
                          .arg(kinds[wasCreditMemo],
                               wasCreditMemo ? QStringLiteral("an") : QStringLiteral("a"),
                               kinds[!wasCreditMemo], QString::number(payment.Check()),
                               (PaidBesides(Invoice, payment.Check()) + now).ToText(), total.ToText()),
                      ProgramTitle);
    }
    return true;
}

// No check may go below zero by what this invoice pays of it from now on.
bool APInvoiceEdit::LeavesChecks(QMap<int, Money> paid, const QString& problem) {
    clsAPPayment payment;
    for (const clsAPPayment& stored : Each(payment, "PrimaryKey", Invoice.Vendor(), Invoice.Invoice()))
        paid.insert(stored.Check(), paid.value(stored.Check()));
    for (auto part = paid.cbegin(); part != paid.cend(); ++part)
        if (const Money left = PaidBesides(Invoice, part.key()) + part.value(); left < Money())
            return Refuse(ApplyPayments, problem.arg(QString::number(part.key()), left.ToText()),
                          ProgramTitle);
    return true;
}

bool APInvoiceEdit::SaveLeavesChecks() {
    QMap<int, Money> paid;
    for (const clsAPPayment& payment : Invoice.Payments())
        paid[payment.Check()] += AsStored(payment.Amount());
    return LeavesChecks(paid, QStringLiteral("This entry would change the amount of check %1 to "
                                             "%2.\nThe amount of a check must not be negative.") +
                                  PaidTooMuch);
}

QMap<int, Money> APInvoiceEdit::Unpaid() {
    QMap<int, Money> left{{0, Invoice.UnpaidBalance()}};
    for (clsAPLine& line : Invoice.Lines()) left[line.Line()] = line.Amount() - line.AmountPaid();
    return left;
}

bool APInvoiceEdit::Validate() {
    Place = Nowhere;
    const QDate date = Invoice.InvoiceDate(), due = Invoice.PayDate();
    if (!date.isValid()) return Refuse(InvoiceDate, QStringLiteral("You must fill in an invoice date."));
    if (!Invoice.DiscountExpires().isValid())
        return Refuse(DiscountExpires, QStringLiteral("You must fill in a 'discount expires' date."));
    if (!due.isValid()) return Refuse(DueDate, QStringLiteral("You must fill in a due date."));
    if (due < date)
        return Refuse(DueDate,
                      QStringLiteral("The due date (%1) must not be earlier than the invoice date (%2).")
                          .arg(DateText(due), DateText(date)));
    // Late checks and voids may have left a few cents too much paid: with those it can be changed all the same.
    const QMap<int, Money> left = Unpaid();
    const auto isAsOpened = [&](int line) { return left[line] == unpaid.value(line); };
    if (const Money balance = left[0]; balance < Money() && !isAsOpened(0))
        return Refuse(ApplyPayments,
                      QStringLiteral("The unpaid balance (%1) must not be negative.").arg(balance.ToText()) +
                          PaidTooMuch);
    if (Invoice.Lines().empty())
        return Refuse(Lines, QStringLiteral("Every invoice must have at least one line item."));
    if (!MayConvert() || !SaveLeavesChecks()) return false;

    Money ledger, jobCost;
    bool takesRetainage = false;
    clsGLAccount account;
    for (clsAPLine& line : Invoice.Lines()) {
        const Money paid = line.AmountPaid();
        if (IsOverpaid(line.Amount(), paid) && !isAsOpened(line.Line()))
            return Refuse(LinePayments, QStringLiteral("The total payments against a line (%1) exceed the "
                                                       "payable portion of the line (%2).")
                                            .arg(paid.ToText(), line.Amount().ToText()));
        if (account.IsGLPostingAccount(line.Account())) ledger += line.Amount();
        if (!IsBlank(line.Class())) jobCost += line.Amount();
        takesRetainage = takesRetainage || (line.Account() && !IsBlank(line.Job()));
    }
    const Money net = Invoice.NetAmount();
    if (ledger != net)
        return Refuse(Lines,
                      QStringLiteral("The General Ledger Total (%1) does not equal the Net amount (%2).")
                          .arg(ledger.ToText(), net.ToText()));
    if (jobCost != net &&
        !Confirm(QStringLiteral("The Job Cost Total (%1) does not equal the Net amount (%2).  Continue?")
                     .arg(jobCost.ToText(), net.ToText()),
                 InformationIcon | SecondButtonDefault, Title)) {
        Place = Lines;
        return false;
    }
    if (Invoice.RetainageAmount() && !takesRetainage)
        return Refuse(
            Lines, QStringLiteral("Retainage is charged to lines that have both job numbers and account "
                                  "numbers.\nPlease add lines with both Job Cost and General Ledger before "
                                  "saving the invoice."));
    OfferHold();
    return true;
}

void APInvoiceEdit::OfferHold() {
    if (Invoice.Hold() || CreditMemo) return; // it lowers what the vendor is paid
    const auto ask = [&](const QString& insurance, const QString& premium) {
        if (Confirm(QStringLiteral("This vendor's %1 insurance certificate has expired and you are not "
                                   "withholding a %2 insurance premium from this invoice.\n\nDo you wish to "
                                   "place this invoice on hold?")
                        .arg(insurance, premium),
                    QuestionIcon, Title))
            Invoice.Hold = true;
    };
    const QDate date = Invoice.InvoiceDate();
    if (HasExpired(Vendor.GeneralLiabInsuranceExpires(), date) && !Invoice.GeneralLiability())
        ask(QStringLiteral("general liability"), QStringLiteral("GLI"));
    else if (HasExpired(Vendor.WorkersCompCertificateExpires(), date) && !Invoice.WorkersComp())
        ask(QStringLiteral("workers' compensation"), QStringLiteral("WC"));
}

bool APInvoiceEdit::IsAsOnFile(int type) {
    clsAPInvoice stored, entered;
    if (!stored.Read("=", Invoice.Vendor(), Invoice.Invoice(), type)) return false;
    Copy(Invoice, entered);
    if (stored.IsHoldUsedUp()) entered.Hold = true;
    if (CreditMemo) Negate(entered);
    return ContentOf(entered) == ContentOf(stored);
}

static bool MayTakeBackDeletion(int flags) {
    return Confirm(QStringLiteral("Cancel the Delete of this invoice?"), QuestionIcon | flags, DeleteTitle);
}

// Vendors who number their bills anew for each job send others of a number that is on file. Of date, amount and jobs
// these change at least two; a correction seldom changes more than one.
bool APInvoiceEdit::MayReplace() {
    clsAPInvoice onFile;
    if (!onFile.Read("=", Invoice.Vendor(), Invoice.Invoice(), clsAPInvoice::Pending) &&
        !onFile.Read("=", Invoice.Vendor(), Invoice.Invoice(), clsAPInvoice::Processed))
        return true;
    const auto jobsOf = [](clsAPInvoice& invoice) {
        QSet<QString> jobs;
        for (const clsAPLine& line : invoice.Lines())
            if (!IsBlank(line.Job())) jobs << line.Job();
        return jobs;
    };
    const QSet<QString> jobs = jobsOf(Invoice), former = jobsOf(onFile);
    const Money amount = Invoice.Gross().Abs(), formerAmount = onFile.Gross().Abs();
    const bool isOtherJob = jobs != former && !jobs.intersects(former);
    if ((Invoice.InvoiceDate() != onFile.InvoiceDate()) + (amount != formerAmount) + isOtherJob < 2)
        return true;
    return AskCarefully(
        QStringLiteral(
            "Invoice %1 is on file, dated %2, for %3.  Change it to %4 and %5%6?\n\nFor a different "
            "invoice, answer No, cancel this entry, and enter it under a new number.")
            .arg(Invoice.Invoice().trimmed(), DateText(onFile.InvoiceDate()), formerAmount.ToText(),
                 DateText(Invoice.InvoiceDate()), amount.ToText(),
                 isOtherJob ? QStringLiteral(", for another job") : QString()),
        Title);
}

bool APInvoiceEdit::Save() {
    if (!open) return false;
    FollowSign();
    FollowDiscount();
    const bool isAsProcessed = IsAsOnFile(clsAPInvoice::Processed);
    if (isAsProcessed &&
        (state == Waiting || (state == WaitingDeletion && MayTakeBackDeletion(SecondButtonDefault))))
        return Remove(Title);
    if (isAsProcessed || IsAsOnFile(clsAPInvoice::Pending)) {
        Outcome = QStringLiteral("Nothing was changed.");
        Close();
        return true;
    }
    Outcome = state == WaitingDeletion
                  ? QStringLiteral("The delete was cancelled; the invoice stays as you saved it.")
                  : QStringLiteral("Last AP Invoice entry saved.");
    if (!Validate() || !MayReplace()) return false;
    const bool saved = RunInTransaction(CompanyDatabase(), Title, [&] {
        RequireUnchanged();
        if (!SaveLeavesChecks()) throw Abandoned{}; // others may have changed what else they pay
        if (const QStringList changes = APOrderInvoice::Changes(ordered, Invoice, completesOrder);
            !changes.isEmpty() &&
            !Confirm(
                QStringLiteral(
                    "Purchase order %1 was changed or billed since you began:\n%2\nSave this invoice anyway?")
                    .arg(Invoice.PO().trimmed(), changes.mid(0, 20).join(u'\n')),
                QuestionIcon | SecondButtonDefault, Title))
            throw Abandoned{};
        clsAPInvoice pending;
        Copy(Invoice, pending);
        if (state == WaitingDeletion)
            pending.Operation = clsAPInvoice::Change; // else the process deletes what was typed anew
        pending.Paid = pending.IsPaidOff();
        if (wasHeld && pending.Paid()) pending.Hold = true;
        SetEntered(pending);
        pending.AllocateLineAdjustments();
        if (CreditMemo) Negate(pending);
        pending.Payments.TakeKey();
        clsAPInvoice former;
        const bool waited = former.Read("=", pending.Vendor(), pending.Invoice(), clsAPInvoice::Pending);
        const bool wasAsked =
            waited && former.Gross() + former.Adjustment() == pending.Gross() + pending.Adjustment();
        if (pending.Operation() == clsAPInvoice::Add && !wasAsked && !MayComeAgain(pending, Title))
            throw Abandoned{};
        if (waited) FreeChecks(former);
        for (const clsAPPayment& payment : pending.Payments()) ReserveCheck(payment);
        if (completesOrder) pending.EndsOrder = true;
        EndedOrder ended(pending.PO());
        const bool isCorrection =
            waited || former.Read("=", pending.Vendor(), pending.Invoice(), clsAPInvoice::Processed);
        if (former.Operation() == clsAPInvoice::Remove) ended.Bill(former); // its deletion is taken back
        if (isCorrection)
            ended.Bill(pending, &former);
        else
            ended.Enter(pending);
        pending.SaveWhole();
        if (clsPOPending order; completesOrder && order.Read("=", pending.PO()))
            EndOrder(order);
        else
            ended.Follow();
    });
    if (saved) Close();
    return saved;
}

// Deleting

bool APInvoiceEdit::DeletionLeavesChecks() {
    QMap<int, Money> paid;
    clsAPInvoice processed; // stays when a change of it is dropped
    if (state != Processed &&
        processed.Read("=", Invoice.Vendor(), Invoice.Invoice(), clsAPInvoice::Processed))
        for (const clsAPPayment& payment : processed.Payments()) paid[payment.Check()] = payment.Amount();
    return LeavesChecks(paid,
                        QStringLiteral("Deleting this invoice from check %1 would leave a check amount of "
                                       "%2.\nPlease void check %1 before deleting this invoice."));
}

bool APInvoiceEdit::Delete() {
    if (!open) return false;
    const bool hasCopy = state == Waiting || state == WaitingDeletion;
    if (!hasCopy && Invoice.AmountPaid())
        return Refuse(ApplyPayments, QStringLiteral("You may not delete a paid invoice."));
    if (!DeletionLeavesChecks()) return false;
    const bool agreed =
        state == WaitingDeletion
            ? MayTakeBackDeletion(0)
            : Confirm(IsChange()
                          ? QStringLiteral("Delete only the change?\nThe invoice stays as it was processed.")
                      : state == Waiting ? QStringLiteral("Delete this transaction?")
                                         : QStringLiteral("Delete this invoice?"),
                      QuestionIcon, DeleteTitle);
    return agreed && Remove(DeleteTitle);
}

// Drops the copy that waits, or lets the next process delete the processed invoice.
bool APInvoiceEdit::Remove(const QString& title) {
    const bool hasCopy = state == Waiting || state == WaitingDeletion;
    Outcome = state == WaitingDeletion ? QStringLiteral("The delete was cancelled; the invoice stays.")
              : IsChange() ? QStringLiteral("The change was deleted; the invoice stays as it was processed.")
              : state == Processed ? QStringLiteral("The invoice will be deleted during the next Process.")
                                   : QStringLiteral("Last AP Invoice entry deleted.");
    const bool removed = RunInTransaction(CompanyDatabase(), title, [&] {
        RequireUnchanged();
        if (!DeletionLeavesChecks()) throw Abandoned{};
        clsAPInvoice stored;
        if (!stored.Read("=", Invoice.Vendor(), Invoice.Invoice(),
                         hasCopy ? clsAPInvoice::Pending : clsAPInvoice::Processed))
            return; // it was never saved
        stored.MakePending(clsAPInvoice::Remove);
        EndedOrder order(stored.PO());
        if (state == WaitingDeletion) {
            order.Bill(stored);
        } else if (!IsChange()) {
            TellEndedOrder(stored, title);
            order.Reopen(stored);
        }
        if (hasCopy) {
            FreeChecks(stored);
            stored.Delete();
        } else {
            stored.Operation = clsAPInvoice::Remove;
            stored.SaveWhole();
        }
        order.Follow();
    });
    if (removed) Close();
    return removed;
}

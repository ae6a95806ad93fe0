#include "ap/PrintAPCheck.h"

#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPPayment.h"
#include "ap/clsAPVendor.h"
#include "shared/Messages.h"
#include "shared/Settings.h"
#include "shared/report/Sheet.h"
#include "shared/report/clsReport.h"
#include <QRegularExpression>
#include <cmath>

namespace {

const QString PositionKey = QStringLiteral("Printer/CheckPos");

// From the left edge: the stub's columns end here, the first begins.
constexpr double Left = 720, DateMiddle = 2592, Description = 3168, Gross = 7056, Retainage = 8208,
                 Discount = 9360, Right = 10800;
constexpr double SheetMiddle = 6120;
constexpr double StubHeight = 3600;

// Of its invoice, by earlier checks and with the discount that they took. Checks may be dated ahead, and those written
// by hand have numbers of their own: only one that is later by both is a later one.
Money PaidBefore(const clsAPPayment& payment) {
    Money paid;
    clsAPPayment row;
    for (const clsAPPayment& other :
         Each(row, "PrimaryKey", payment.Vendor(), payment.Invoice(), int(payment.Processed()))) {
        const bool isLater = other.Check() > payment.Check() && other.CheckDate() >= payment.CheckDate();
        if (other.Check() != payment.Check() && !isLater) paid += other.Amount() + other.Discount();
    }
    return paid;
}

class clsAPPaidBefore : public Record {
public:
    explicit clsAPPaidBefore(Database& database) : Record(database, "AP Paid Before", "clsAPPaidBefore") {}

    Field<int> Check{this, "Check"};
    Field<QString> Invoice{this, "Invoice", 10, NormalizeInvoiceCode};
    Field<Money> Amount{this, "Amount"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Check", "Invoice"}); }
};

class CheckPrinter {
public:
    CheckPrinter(const clsAPCheck& check, const clsAPVendor& vendor, const CheckPosition& position)
        : check(check), face{check.Check(), check.Amount(),    check.CheckDate(),
                             vendor.Name(), vendor.Address1(), vendor.Address2(),
                             vendor.City(), vendor.State(),    vendor.Zip()},
          sheet(QStringLiteral("Check %1").arg(check.Check()), position.Right, position.Down) {
        const ReadLock together(CompanyDatabase());
        Face();
        Stub(CheckFace::FirstStub);
        Stub(CheckFace::SecondStub);
    }
    bool HasMore() const { return hasMore; } // than the stubs hold
    bool Print() const { return sheet.Print(); }

private:
    void Face() {
        PrintCheckFace(sheet, face);
        sheet.Y = 3600;
        sheet.Text(1080, check.Note());
    }

    void Stub(double top) {
        PrintStubHeading(sheet, top, face);
        Span(QStringLiteral(" Invoice "), Gross - 1080, Retainage);
        Span(QStringLiteral(" Payment "), Discount - 1080, Right);
        sheet.NextLine();
        sheet.Text(Left, QStringLiteral("Invoice"));
        sheet.Text(DateMiddle, QStringLiteral("Date"), ReportCell::Centre);
        sheet.Text(Description, QStringLiteral("Description"));
        sheet.Text(Gross, QStringLiteral("Gross"), ReportCell::Right);
        sheet.Text(Retainage, QStringLiteral("Retainage"), ReportCell::Right);
        sheet.Text(Discount, QStringLiteral("Discount"), ReportCell::Right);
        sheet.Text(Right, QStringLiteral("Amount"), ReportCell::Right);
        sheet.NextLine();
        sheet.Rule(Left, Right);
        sheet.Y += 160;
        sheet.Size(10);
        Payments(top + StubHeight);
    }
    // A title over several columns, with a rule on both sides.
    void Span(const QString& title, double from, double to) {
        const double middle = (from + to) / 2, half = sheet.Width(title) / 2, top = sheet.Y;
        sheet.Text(middle, title, ReportCell::Centre);
        sheet.Y += sheet.LineHeight() / 2;
        sheet.Rule(from, middle - half);
        sheet.Rule(middle + half, to);
        sheet.Y = top;
    }

    void Payments(double bottom) {
        clsAPPayment row;
        for (const clsAPPayment& payment : Each(row, "By check", check.Check(), check.Vendor())) {
            if (payment.Processed() != clsAPInvoice::Processed || payment.Amount().IsZero()) continue;
            clsAPInvoice invoice;
            invoice.Read("=", payment.Vendor(), payment.Invoice(), payment.Processed());
            const std::pair<const char*, Money> taken[] = {
                {"Insurance withheld", invoice.WorkersComp() + invoice.GeneralLiability()},
                {"Paid before", PaidBefore(payment)}};
            const auto lines =
                std::ranges::count_if(taken, [](const auto& line) { return bool(line.second); });
            if (sheet.Y + int(lines) * sheet.LineHeight() > bottom) {
                sheet.Text(SheetMiddle,
                           QStringLiteral("Other invoices paid on this check are not shown.  See attached."),
                           ReportCell::Centre);
                hasMore = true;
                return;
            }
            Payment(payment, invoice);
            for (const auto& [name, amount] : taken) {
                if (!amount) continue;
                sheet.Text(Description, QLatin1String(name));
                sheet.Text(Gross, (-amount).ToText(), ReportCell::Right);
                sheet.NextLine();
            }
        }
    }
    void Payment(const clsAPPayment& payment, const clsAPInvoice& invoice) {
        const auto amount = [this](double right, Money shown) {
            if (shown) sheet.Text(right, shown.ToText(), ReportCell::Right);
        };
        sheet.Text(Left, payment.Invoice().trimmed());
        sheet.Text(DateMiddle, DateText(invoice.InvoiceDate()), ReportCell::Centre);
        const QString gross = (invoice.Gross() + invoice.Adjustment()).ToText(), gap = QStringLiteral("  ");
        QString description = invoice.Description();
        while (sheet.Width(description) > Gross - Description - sheet.Width(gap + gross)) description.chop(1);
        sheet.Text(Description, description);
        sheet.Text(Gross, gross, ReportCell::Right);
        amount(Retainage, invoice.RetainageAmount());
        amount(Discount, payment.Discount());
        amount(Right, payment.Amount());
        sheet.NextLine();
    }

    const clsAPCheck& check;
    CheckFace face;
    Sheet sheet;
    bool hasMore = false;
};

} // namespace

void PrintCheckFace(Sheet& sheet, const CheckFace& face) {
    constexpr double At = 1080;
    const auto lineUnder = [&sheet](const QString& text) {
        if (text.isEmpty()) return;
        sheet.Text(At, text);
        sheet.NextLine();
    };
    sheet.Size(14);
    const AmountLines words = AmountInWords(face.Amount);
    sheet.Y = 1620 - sheet.LineHeight();
    sheet.Text(At, words.First);
    sheet.Y = 1620;
    sheet.Text(At, words.Second);
    sheet.Y = 1980;
    sheet.Text(7560, DateText(face.Date), ReportCell::Centre);
    sheet.Text(Right, QStringLiteral("**") + face.Amount.ToText(), ReportCell::Right);
    sheet.Y = 2520;
    sheet.Text(At, face.Name);
    sheet.NextLine();
    sheet.Size(12);
    lineUnder(face.Address1);
    lineUnder(face.Address2);
    if (!(face.City + face.State + face.Zip).isEmpty())
        lineUnder(QStringLiteral("%1, %2 %3").arg(face.City, face.State, face.Zip));
}

void PrintStubHeading(Sheet& sheet, double top, const CheckFace& face) {
    sheet.Size(12);
    sheet.Y = top;
    sheet.Text(SheetMiddle,
               QStringLiteral("%1    %2    %3    Control #%4")
                   .arg(face.Name, DateText(face.Date), face.Amount.ToText())
                   .arg(face.Number),
               ReportCell::Centre);
    sheet.NextLine();
}

CheckPosition ReadCheckPosition() {
    const QString text = SettingsFile().value(PositionKey).toString();
    const auto offset = [&text](const char* name) {
        const QRegularExpression pattern(QLatin1String(name) + QStringLiteral("=\\s*(-?[0-9.]+)"));
        return int(std::lround(pattern.match(text).captured(1).toDouble()));
    };
    return {offset("OffsetX"), offset("OffsetY")};
}

bool SaveCheckPosition(const CheckPosition& position) {
    SettingsFile settings; // knows of no earlier failure
    settings.setValue(PositionKey,
                      QStringLiteral("OffsetX=%1 OffsetY=%2").arg(position.Right).arg(position.Down));
    return settings.sync();
}

CheckPrint PrintAPCheck(int number, bool& overflow) {
    overflow = false;
    clsAPCheck check;
    if (!check.Read("=", number) || check.Vendor().isEmpty())
        return NotPrinted; // deleted or voided meanwhile
    if (check.Printed() &&
        !AskCarefully(
            QStringLiteral("Check %1 has already been printed.  Do you want to print it again?").arg(number),
            QStringLiteral("Duplicate check")))
        return NotPrinted;
    clsAPVendor vendor;
    vendor.Read("=", check.Vendor());
    const CheckPrinter printer(check, vendor, ReadCheckPosition());
    overflow = printer.HasMore();
    if (!printer.Print()) return NotPrinted;
    check.Printed = true;
    const QString title = QStringLiteral("Print Checks");
    bool isMarked = false;
    SayErrors([&] { isMarked = check.Save(); }, title);
    if (!isMarked)
        AppMsgBox(QStringLiteral("Check %1 was printed, but it could not be marked as printed.  To keep it "
                                 "from being printed again, set \"Printed?\" to Yes under \"Accounts "
                                 "Payable\", \"Add/Edit\", \"Checks\".")
                      .arg(number),
                  ExclamationIcon, title);
    return isMarked ? Marked : NotMarked;
}

void PrintInvoicesPaid(const QList<int>& checks) {
    clsReport report;
    InitReport(report, QStringLiteral("apcheck.rpt"));
    auto& before = report.WorkTable<clsAPPaidBefore>();
    QStringList numbers;
    Transaction together(before.DataFile(), Transaction::FillsMemory);
    for (int number : checks) {
        numbers << QString::number(number);
        clsAPPayment row;
        for (const clsAPPayment& payment : Each(row, "By check", number)) {
            if (payment.Processed() != clsAPInvoice::Processed) continue;
            before.AddNew();
            before.Check = number;
            before.Invoice = payment.Invoice();
            before.Amount = PaidBefore(payment);
            before.Save();
        }
    }
    together.Commit();
    report.SelectionFormula = QStringLiteral("{AP Checks.Check} in [%1]").arg(numbers.join(u','));
    report.Destination = clsReport::Printer;
    report.Action();
}

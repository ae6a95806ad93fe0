#include "pr/PrintPayrollCheck.h"

#include "ap/PrintAPCheck.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/Messages.h"
#include "shared/report/Sheet.h"

namespace {

constexpr double Inch = 1440;
constexpr double Left = 0.5 * Inch, Right = 7.5 * Inch, PageEnd = 10.75 * Inch;

class PayrollCheckPrinter {
public:
    PayrollCheckPrinter(const clsPREmployee& employee, const clsPRTimeCardHeader& card,
                        const CheckPosition& position)
        : card(card), face{card.Check(),        card.NetPay(),       card.CheckDate(),
                           employee.FullName(), employee.Address1(), employee.Address2(),
                           employee.City(),     employee.State(),    employee.Zip()},
          lastLine(PageEnd - position.Down),
          sheet(QStringLiteral("Payroll Check %1").arg(card.Check()), position.Right, position.Down) {
        const ReadLock together(card.DataFile());
        clsPRDeductionDetail detail(card.DataFile());
        clsPRDeduction item(card.DataFile());
        QSet<Bookmark> listed;
        const auto list = [&] {
            if (listed.contains(detail.BookMark())) return;
            listed.insert(detail.BookMark());
            const Money amount = detail.TotalAmount();
            if (!amount || !item.ReadTaken(detail) || item.Func() == u"EC") return;
            if (amount < Money() && item.IsPostedWithTax()) return; // a credit, which has lowered that tax
            payItems.append({item.Name(), item.Func() == u"MD" ? -amount : amount});
        };
        clsPRDeductionAssignment assignments(card.DataFile());
        for (const clsPRDeductionAssignment& assigned : Each(assignments, "PrimaryKey", card.Employee()))
            if (detail.Read("=", card.Employee(), card.Process(), assigned.Deduction(), assigned.State()))
                list();
        for ([[maybe_unused]] auto& other : Each(detail, "PrimaryKey", card.Employee(), card.Process()))
            list();
        showsPayItems = !payItems.isEmpty() || !item.DeductionList(card.Employee()).isEmpty();
    }

    bool Print() {
        PrintCheckFace(sheet, face);
        for (const double top : {CheckFace::FirstStub, CheckFace::SecondStub}) {
            PrintStubHeading(sheet, top, face);
            sheet.Size(9);
            Pay();
            Deductions();
            if (showsPayItems) PayItems();
        }
        sheet.Size(4, Letters::Sans);
        sheet.Y = 6.75 * Inch - sheet.LineHeight();
        sheet.Text(Left, QStringLiteral("Printed by %1.").arg(ProgramTitle));
        return sheet.Print();
    }

private:
    // Cells that are 0 stay empty.
    void PrintStubAmount(Money amount, double x) {
        if (const Money shown = amount.Rounded()) sheet.Text(x, shown.ToText(), ReportCell::Right);
    }
    void PrintStubHours(double hours, double x) {
        if (FNR(hours, 2) == 0) return;
        QString text = QString::number(FNR(hours, 2), 'f', 2);
        if (std::abs(hours) < 1) text.remove(text.indexOf(u'0'), 1);
        sheet.Text(x, text, ReportCell::Right);
    }
    void Headings(const QList<std::pair<const char*, double>>& columns) {
        sheet.Rule(Left, Right);
        for (const auto& [title, x] : columns)
            sheet.Text(x * Inch, QString::fromLatin1(title), ReportCell::Right);
        sheet.NextLine();
    }

    // Each amount stands in one column: double time with the overtime, what has no column under "Other Pay".
    void Pay() {
        Headings({{"Reg Hrs", 1.5},
                  {"Reg Pay", 2.5},
                  {"OT Hrs", 3.5},
                  {"OT Pay", 4.5},
                  {"Other Pay", 5.5},
                  {"NonTax Pay", 6.5},
                  {"Total Pay", 7.5}});
        for (const auto& [label, period] : Rows) {
            sheet.Text(Left, QString::fromLatin1(label));
            PrintStubHours(card.RegularHours[period](), 1.5 * Inch);
            PrintStubAmount(card.RegularPay[period](), 2.5 * Inch);
            PrintStubHours(card.OvertimeHours[period]() + card.PremiumHours[period](), 3.5 * Inch);
            const Money overtime = card.OvertimePay[period]() + card.PremiumPay[period]();
            PrintStubAmount(overtime, 4.5 * Inch);
            PrintStubAmount(card.TotalPay(period) - card.RegularPay[period]() - overtime -
                                card.NontaxableOtherPay[period](),
                            5.5 * Inch);
            PrintStubAmount(card.NontaxableOtherPay[period](), 6.5 * Inch);
            PrintStubAmount(card.TotalPay(period), Right);
            sheet.NextLine();
        }
    }
    void Deductions() {
        Headings({{"Fed WH", 1.6},
                  {"State WH", 2.4},
                  {"FICA/Med", 3.1},
                  {"SUT/SDI", 3.8},
                  {"401(k)", 4.6},
                  {"Other Ded", 5.5},
                  {"Total Ded", 6.5},
                  {"Net Pay", 7.5}});
        for (const auto& [label, period] : Rows) {
            sheet.Text(Left, QString::fromLatin1(label));
            PrintStubAmount(card.FederalWithholding[period](), 1.6 * Inch);
            PrintStubAmount(card.StateWithholding[period](), 2.4 * Inch);
            PrintStubAmount(card.FICAWithholding[period]() + card.MedicareWithholding[period](), 3.1 * Inch);
            PrintStubAmount(card.SDIWithholding[period]() + card.SUTWithholding[period](), 3.8 * Inch);
            PrintStubAmount(card.x401k[period](), 4.6 * Inch);
            PrintStubAmount(card.OtherDeductions(period), 5.5 * Inch);
            PrintStubAmount(card.TotalDeductions(period), 6.5 * Inch);
            PrintStubAmount(card.NetPay(period), Right);
            sheet.NextLine();
        }
        sheet.Rule(Left, Right);
    }

    void PayItems() {
        constexpr int Lines = 8;
        sheet.NextLine();
        sheet.Text(4.125 * Inch, QStringLiteral("Detail of other pay and other deductions"),
                   ReportCell::Centre);
        sheet.NextLine();
        int line = 0;
        while (line < std::min(Lines, int(payItems.size())) && sheet.Y + 2 * sheet.LineHeight() <= lastLine) {
            PayItem(line, 0.75 * Inch, 3.9 * Inch);
            PayItem(line + Lines, 4.1 * Inch, Right);
            sheet.NextLine();
            ++line;
        }
        if (payItems.size() > 2 * Lines || line < std::min(Lines, int(payItems.size())))
            sheet.Text(0.75 * Inch,
                       QStringLiteral("Employee has %1 other pays and deductions.").arg(payItems.size()));
    }
    void PayItem(int place, double left, double right) {
        if (place >= payItems.size()) return;
        const auto& [itemName, amount] = payItems[place];
        QString shown = itemName;
        while (sheet.Width(shown + QStringLiteral("  ") + amount.ToText()) > right - left) shown.chop(1);
        sheet.Text(left, shown);
        sheet.Text(right, amount.ToText(), ReportCell::Right);
    }

    static constexpr std::pair<const char*, Period> Rows[] = {{"Cur", ThisCard}, {"YTD", YearToDate}};
    const clsPRTimeCardHeader& card;
    CheckFace face;
    double lastLine;
    Sheet sheet;
    QList<std::pair<QString, Money>> payItems;
    bool showsPayItems;
};

} // namespace

bool PrintPayrollCheck(const clsPREmployee& employee, const clsPRTimeCardHeader& card) {
    return card.Check() != 0 && PayrollCheckPrinter(employee, card, ReadCheckPosition()).Print();
}

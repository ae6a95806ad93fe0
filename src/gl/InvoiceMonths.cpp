#include "gl/InvoiceMonths.h"

#include "shared/Messages.h"
#include "shared/clsControlInfo.h"

static const char* ConvertedSource(const char* source) {
    return qstrcmp(source, "AP") == 0 ? "CP" : "CR";
}

static void Open(clsInvoiceMonth& month, const char* source, const QString& owner, const QString& invoice,
                 const QDate& date) {
    const QDate last(date.year(), date.month(), date.daysInMonth());
    if (month.Read("=", source, owner, invoice, last)) return;
    month.AddNew();
    month.Source = source;
    month.Owner = owner;
    month.Invoice = invoice;
    month.Month = last;
}

void NoteInvoicePosting(const char* source, const QString& owner, const QString& invoice, const QDate& date,
                        Money invoiced, Money settled) {
    if (invoiced.IsZero() && settled.IsZero()) return;
    clsInvoiceMonth month;
    Open(month, source, owner, invoice, date);
    month.Invoiced.Add(invoiced);
    month.Settled.Add(settled);
    month.Save();
}

void NoteNewInvoice(const char* source, const QString& owner, const QString& invoice, const QDate& date) {
    clsInvoiceMonth row;
    for (clsInvoiceMonth& month : Each(row, "PrimaryKey", source, owner, invoice)) {
        if (!month.Entered()) continue;
        month.Entered = false;
        month.Save();
    }
    Open(row, source, owner, invoice, date);
    row.Entered = true;
    row.Save();
}

// The first day of the month that has the invoice; invalid: none is known.
static QDate MonthWith(const char* source, const QString& owner, const QString& invoice) {
    clsInvoiceMonth row;
    for (const clsInvoiceMonth& month : Each(row, "PrimaryKey", source, owner, invoice))
        if (month.Entered()) return {month.Month().year(), month.Month().month(), 1};
    return {};
}

QDate CorrectionDate(const char* source, const QString& owner, const QString& invoice, const QDate& date) {
    return std::max(date, MonthWith(source, owner, invoice));
}

static QString InvoiceInMonth(const QString& owner, const QString& invoice, const QDate& month) {
    return QStringLiteral("Invoice %1 of %2: %3").arg(invoice.trimmed(), owner.trimmed(), MonthText(month));
}

void CorrectionMonths::NoteLater(const QString& owner, const QString& invoice, const QDate& posted) {
    later << InvoiceInMonth(owner, invoice, posted);
}

void CorrectionMonths::NoteNewDate(const char* source, const QString& owner, const QString& invoice,
                                   const QDate& before, const QDate& now) {
    const QDate month = MonthWith(source, owner, invoice);
    if (month.isValid() && MonthText(now) != MonthText(before) && MonthText(now) != MonthText(month))
        redated << InvoiceInMonth(owner, invoice, month);
}

void CorrectionMonths::Tell(const QDate& runDate, const QString& title) const {
    QStringList texts;
    if (!later.isEmpty())
        texts << FirstLines(QStringLiteral("These changes were posted to a later month, since %1 doesn't "
                                           "have the invoice:")
                                .arg(MonthText(runDate)),
                            later);
    if (!redated.isEmpty())
        texts << FirstLines(QStringLiteral("A new date doesn't move an invoice to another month.  These stay "
                                           "where they were processed:"),
                            redated);
    if (texts.isEmpty()) return;
    texts << QStringLiteral("To move an invoice, see \"An invoice is in the wrong month\" in the help.");
    AppMsgBox(texts.join(QStringLiteral("\n\n")), InformationIcon | AlsoPrinted, title);
}

bool WasInvoicePosted(const char* source, const QString& owner, const QString& invoice) {
    clsInvoiceMonth row;
    return Each(row, "PrimaryKey", source, owner, invoice).begin() != EachRow<clsInvoiceMonth>::End();
}

QDate WhenInvoiceWasSettled(const char* source, const QString& owner, const QString& number,
                            const QList<Money>& amounts) {
    // What the invoices of this number came to whenever all was settled, and month by month before that: retainage may
    // have been released meanwhile. Back at an earlier sum, what came between was taken back: a later invoice was
    // deleted, or a check voided and written anew.
    QList<std::pair<QList<Money>, QDate>> sums{{{Money()}, QDate()}};
    QList<Money> posted;
    Money invoiced, settled;
    clsInvoiceMonth row;
    for (const clsInvoiceMonth& month : Each(row, "PrimaryKey", source, owner, number)) {
        invoiced += month.Invoiced();
        settled += month.Settled();
        posted << invoiced;
        if (invoiced != settled) continue;
        const QList<Money> until = std::exchange(posted, {});
        const auto same = std::find_if(sums.begin(), sums.end(),
                                       [&](const auto& sum) { return sum.first.last() == settled; });
        if (same == sums.end()) {
            sums.append({until, month.Month()});
            continue;
        }
        if (!month.Invoiced()) same->second = month.Month();
        sums.erase(same + 1, sums.end());
    }
    for (qsizetype last = sums.size() - 1; last > 0; --last)
        for (qsizetype first = 0; first < last; ++first)
            for (const Money& sum : sums[last].first)
                if (amounts.contains(sum - sums[first].first.last())) return sums[last].second;
    return {};
}

void NoteConvertedInvoice(const char* source, const QString& owner, const QString& invoice) {
    clsInvoiceMonth mark;
    mark.AddNew();
    mark.Source = ConvertedSource(source);
    mark.Owner = owner;
    mark.Invoice = invoice;
    mark.Month = ControlInfo().SysDate();
    if (!mark.IsOnFile()) mark.Save();
}

bool WasInvoiceConverted(const char* source, const QString& owner, const QString& invoice) {
    return WasInvoicePosted(ConvertedSource(source), owner, invoice);
}

bool HasConvertedInvoices(const char* source) {
    clsInvoiceMonth row;
    const QString converted = QString::fromLatin1(ConvertedSource(source));
    return row.Read(">=", converted) && row.Source() == converted;
}

bool WasInvoiceKnown(const char* source, const QString& owner, const QString& invoice) {
    return WasInvoicePosted(source, owner, invoice) || WasInvoiceConverted(source, owner, invoice);
}

QString InvoicesOfOtherMonths(const char* dates, const QDate& postingDate) {
    const auto monthOf = [](const QDate& date) { return QDate(date.year(), date.month(), 1); };
    QMap<QDate, int> months;
    for (const Values& row : CompanyDatabase().Query(QLatin1String(dates)))
        if (const QDate date = row[0].ToDate(); date >= ControlInfo().EarliestGLPostingDate())
            ++months[monthOf(date)];
    months.remove(monthOf(postingDate));
    QStringList texts;
    for (const auto& [month, count] : months.asKeyValueRange())
        texts << QStringLiteral("%1 of %2").arg(count).arg(MonthText(month));
    if (texts.isEmpty()) return {};
    return QStringLiteral("New invoices dated in another month: ") + texts.join(QStringLiteral(", "));
}

void FillOpenInvoices(clsOpenInvoice& open, const char* source, const QString& today,
                      const SqlCondition& chosen, const QDate& until) {
    SqlCondition kept{QStringLiteral("sum(Invoiced) <> sum(Settled)"), {}};
    kept &= chosen;
    if (!open.Init()) return;
    // An invoice that was removed since was settled then: what it came to is the sum of its payments.
    open.DataFile().Execute(QStringLiteral(R"(WITH Today(Owner, Invoice, Invoiced, Settled) AS (%1)
            INSERT INTO "%2"."Open Invoices"(Owner, Invoice, Invoiced, Settled)
            SELECT Owner, Invoice, sum(Invoiced) + iif(max(Stands), 0, sum(Paid)),
                sum(Settled) + iif(max(Stands), 0, sum(Paid)) FROM (
                SELECT Owner, Invoice, Invoiced, Settled, 0 AS Paid, 1 AS Stands FROM Today
                UNION ALL SELECT Owner, Invoice, iif(Month > ?2, -Invoiced, 0), iif(Month > ?2, -Settled, 0),
                    Settled, 0 FROM main."Invoice Months" WHERE Source = ?1)
            GROUP BY Owner, Invoice HAVING %3)")
                                .arg(today, QString::fromUtf8(open.Schema()), kept.Text),
                            Values{source, until} + kept.Bound);
}

QStringList NoteOnOlderBooks(const char* source, const QDate& until) {
    const QDate converted =
        CompanyDatabase()
            .QueryValue(
                QStringLiteral(R"(SELECT max(Month) FROM "Invoice Months" WHERE Source = ? AND Month > ?)"),
                {ConvertedSource(source), until})
            .ToDate();
    if (!converted.isValid()) return {};
    return {QStringLiteral("Invoices that came over from older books are shown as they stood on %1")
                .arg(DateText(converted))};
}

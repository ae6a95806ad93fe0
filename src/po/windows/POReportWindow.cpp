#include "po/windows/POReportWindow.h"

#include "po/POMessages.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"

POReportWindow::POReportWindow(const QString& report)
    : ReportWindow(QStringLiteral("Purchase Order: ") + report) {
    RefusalTitle = POTitle;
}

RangeButton& POReportWindow::Choose(Form& form, const char* name, const char* all, Codes kind,
                                    const QByteArray& field, bool allOfCompany) {
    CodeContext context;
    if (kind != Codes::Items) context.Module = CodeContext::PO;
    context.Database = allOfCompany;
    RangeButton& button = form.Range(name, QString::fromLatin1(all), kind, [context] { return context; });
    button.Changed = [this, &button] {
        button.setFocus(); // Alt and its letter leave the focus where it was
        focusNextPrevChild(true);
    };
    choices.append({&button, kind, field});
    return button;
}

void POReportWindow::SelectChosen(clsReport& report) const {
    for (const Choice& choice : choices)
        if (!choice.Field.isEmpty() && choice.Button->isEnabled())
            Select(report, choice.Field.constData(), choice.Button->List(), WidthOf(choice.Kind));
}

QStringList POReportWindow::ChosenText(const QString& ofCategories) const {
    QStringList texts;
    for (const Choice& choice : choices)
        if (choice.Button->isEnabled() && !choice.Button->List().isEmpty())
            texts << (choice.Kind == Codes::Categories && !ofCategories.isEmpty()
                          ? ofCategories
                          : CaptionOf(choice.Kind) + QStringLiteral(" %1"))
                         .arg(choice.Button->List());
    return texts;
}

POReportWindow::Span::Span(Form& form, const QByteArray& name, const char* title)
    : Frame(form.Frame(QString::fromLatin1(title))),
      Begin(Frame.Date((name + "Begin").constData(), QStringLiteral("Begin"))),
      End(Frame.Date((name + "End").constData(), QStringLiteral("End"))) {
    const QString first = DateText(QDate(2001, 1, 1)), last = DateText(LastProposedDate());
    Begin.IfBlank([first] { return first; }).SetText(first);
    End.IfBlank([last] { return last; }).SetText(last);
}

QString POReportWindow::Span::Select(const char* field) const {
    return Between(field, Begin.Date(), End.Date());
}

QString POReportWindow::Span::Text() const {
    return QStringLiteral("%1 to %2").arg(Begin.Text(), End.Text());
}

bool POReportWindow::Accepts(const Span& span, const QString& problem, int icon) {
    if (span.Begin.Date() <= span.End.Date()) return true;
    return Refuse(problem, span.Begin, icon);
}

QDate LastProposedDate() {
    return QDate(std::max(ControlInfo().SysDate(), QDate::currentDate()).year(), 12, 31);
}

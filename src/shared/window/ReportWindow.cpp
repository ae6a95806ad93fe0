#include "shared/window/ReportWindow.h"

#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/values/RangeList.h"

ReportWindow::ReportWindow(const QString& caption) : Window(caption) {
    const auto print = [this](int destination) {
        return [this, destination] {
            FollowControlInfo(); // the window may have stood open since yesterday
            if (!MayUse()) return;
            Print(destination);
        };
    };
    btnPreview = Button("btnPreview", QStringLiteral("Preview"), print(0));
    btnPrint = Button("btnPrint", QStringLiteral("&Print"), print(1));
    btnExit = ExitButton("btnExit", QStringLiteral("Exit"));
    SetDefault(btnPreview);
}

Entry& ReportWindow::Box(Form& form, const char* name, const char* caption, bool isChecked) {
    Entry& box = form.CheckBox(name, QString::fromLatin1(caption));
    box.SetChecked(isChecked);
    return box;
}

void ReportWindow::Select(clsReport& report, const char* field, const QString& list, int width) {
    Select(report, RangeListToFormula(QString::fromLatin1(field), list, width));
}

void ReportWindow::Select(clsReport& report, const QString& condition) {
    if (condition.isEmpty()) return;
    if (!report.SelectionFormula.isEmpty()) report.SelectionFormula += QStringLiteral(" and ");
    report.SelectionFormula += condition;
}

QString ReportWindow::Between(const char* field, const QDate& first, const QDate& last) {
    const QString date = QStringLiteral("'Date ('yyyy','M','d')'");
    return QStringLiteral("%1 >= %2 and %1 <= %3")
        .arg(QLatin1String(field), first.toString(date), last.toString(date));
}

bool ReportWindow::Run(clsReport& report, int destination) {
    report.Destination = destination;
    return report.Action(true);
}

void RangeButton::SetList(const QString& newList) {
    const bool changed = list != newList;
    list = newList;
    FitCaption();
    if (changed && Changed) Changed();
}

QString RangeButton::ChosenText() const {
    if (list.isEmpty()) return {};
    return QString(all).remove(u'&').remove(QRegularExpression(QStringLiteral("^All "))) + u' ' + list;
}

void RangeButton::resizeEvent(QResizeEvent* event) {
    QPushButton::resizeEvent(event);
    FitCaption();
}

// "All &Vendors" names what is chosen: "&Vendors: 1, 5-9".
void RangeButton::FitCaption() {
    if (list.isEmpty()) {
        setText(all);
        setToolTip({});
        return;
    }
    QString what = Before.isEmpty() ? all : Before;
    what.remove(QRegularExpression(QStringLiteral("^&?All ")));
    if (!what.contains(u'&')) what.prepend(u'&');
    // Where there are two lists, "1, 5-9; categories: 100", both show.
    QStringList parts = list.split(QStringLiteral("; "));
    const int room = width() - fontMetrics().averageCharWidth() * 3;
    for (QString& part : parts)
        part.truncate(std::max(room, 6)); // no more letters than pixels: it may be long
    const auto shown = [&] { return parts.join(QStringLiteral("; ")); };
    const auto isTooLong = [&] {
        return fontMetrics().horizontalAdvance(QString(what).remove(u'&') + QStringLiteral(": ") + shown()) >
               room;
    };
    while (isTooLong()) {
        QString& longest =
            *std::max_element(parts.begin(), parts.end(),
                              [](const QString& a, const QString& b) { return a.size() < b.size(); });
        if (longest.size() < 6) break;
        if (longest.endsWith(QStringLiteral(" ..."))) longest.chop(4);
        const qsizetype comma = longest.lastIndexOf(u','); // no code is cut
        longest = longest.first(comma > 0 ? comma : longest.size() - 1) + QStringLiteral(" ...");
    }
    setText(what + QStringLiteral(": ") + EscapeAmpersands(shown()));
    setToolTip(list);
}

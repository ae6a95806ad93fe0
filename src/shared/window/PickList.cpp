#include "shared/window/PickList.h"

namespace {

bool IsNumber(const QString& text) {
    bool isNumber = false;
    const qint64 number = text.toLongLong(&isNumber);
    return isNumber && QString::number(number) == text;
}

bool IsDate(const QString& text) {
    static const QRegularExpression date(QStringLiteral("^\\d\\d/\\d\\d/\\d{4}$"));
    return date.match(text).hasMatch();
}

// What was typed, as the cell would show it.
QString LikeCell(const QString& cell, const QString& typed) {
    if (cell.contains(u'$')) return u'$' + typed;
    const QDate date = IsDate(cell) ? ParseDateEntry(typed) : QDate();
    return date.isValid() ? DateText(date) : typed;
}

// Numbers by their value, before all texts; dates by the calendar.
int Compare(const QString& a, const QString& b) {
    const QString first = a.trimmed(), second = b.trimmed();
    const bool isFirst = IsNumber(first), isSecond = IsNumber(second);
    if (isFirst && isSecond) {
        const qint64 difference = first.toLongLong() - second.toLongLong();
        return difference < 0 ? -1 : difference > 0;
    }
    if (isFirst != isSecond) return isFirst ? -1 : 1;
    if (IsDate(first) && IsDate(second)) return int(ParseDateEntry(second).daysTo(ParseDateEntry(first)));
    if (first.contains(u'$') && second.contains(u'$')) {
        const Money difference = AtoC(first) - AtoC(second);
        return difference < Money() ? -1 : !difference.IsZero();
    }
    return first.compare(second, Qt::CaseInsensitive);
}

class Row : public QTreeWidgetItem {
public:
    Row(const QStringList& shown, int number) : QTreeWidgetItem(shown), number(number) {}
    bool operator<(const QTreeWidgetItem& other) const override {
        const int column = treeWidget()->sortColumn();
        const int order = Compare(text(column), other.text(column));
        return order ? order < 0 : number < static_cast<const Row&>(other).number;
    }
    int Number() const { return number; }

private:
    int number;
};

} // namespace

PickList::PickList(const QString& caption, const QStringList& headings, const QList<QStringList>& rows)
    : Window(caption), headings(headings) {
    find = &Body().Text("fldFind", QStringLiteral("Find"));
    find->Changed([this] { Find(); });
    list = new QTreeWidget(&Body());
    list->setObjectName(QStringLiteral("gridPick"));
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->setAllColumnsShowFocus(true);
    list->setAlternatingRowColors(true);
    list->setFocusProxy(find->Widget()); // typing finds, wherever the user has clicked
    list->setHeaderLabels(headings);
    QList<QTreeWidgetItem*> items;
    for (const QStringList& row : rows) {
        auto* item = new Row(row, int(items.size()));
        for (int column = 0; column < row.size(); ++column)
            if (row[column].contains(u'$')) item->setTextAlignment(column, Qt::AlignRight | Qt::AlignVCenter);
        items.append(item);
    }
    list->addTopLevelItems(items);
    list->header()->setSortIndicatorShown(true);
    SortBy(0, false);
    QTreeWidgetItem* replaced = RowOf(Replaced.trimmed());
    list->setCurrentItem(replaced ? replaced : list->topLevelItem(0));
    list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    Body().AddGrowing(list);
    const int characters = fontMetrics().averageCharWidth();
    list->setMinimumSize(
        std::clamp(list->header()->length() + characters * 6, characters * 50, characters * 130),
        fontMetrics().height() * 16);

    list->header()->setSectionsClickable(true);
    connect(list->header(), &QHeaderView::sectionClicked, this, [this](int column) {
        SortBy(column, list->header()->sortIndicatorOrder() == Qt::DescendingOrder); // turned by the click
        Find();
    });
    connect(list, &QTreeWidget::itemDoubleClicked, this, [this] { Choose(); });
    // The keys that move in a list do so while the user types what to find.
    static_cast<TypingEdit*>(find->Widget())->Key = [this](QKeyEvent* event) {
        switch (event->key()) {
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
            QApplication::sendEvent(list, event);
            return true;
        case Qt::Key_Return:
        case Qt::Key_Enter:
            Choose();
            return true;
        default:
            return false;
        }
    };
    SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { Choose(); }));
    ExitButton("btnCancel", QStringLiteral("Cancel"));
}

void PickList::SortBy(int column, bool descending) {
    list->sortItems(column, descending ? Qt::DescendingOrder : Qt::AscendingOrder);
    list->header()->setSortIndicator(column, descending ? Qt::DescendingOrder : Qt::AscendingOrder);
    find->SetLabel(QStringLiteral("Find ") + headings.value(column));
}

// The column that sorts goes first, then the others, then the row that would follow. Numbers there are found by their
// value, but those of one length, as account numbers, by their first digits.
QTreeWidgetItem* PickList::RowOf(const QString& sought) const {
    if (sought.isEmpty()) return list->topLevelItem(0);
    const int sorted = list->sortColumn();
    const qsizetype length = list->topLevelItem(0)->text(sorted).trimmed().size();
    bool sameLength = length > 1;
    for (int row = 0; row < list->topLevelItemCount() && sameLength; ++row)
        sameLength = list->topLevelItem(row)->text(sorted).trimmed().size() == length;
    const QRegularExpression start = WordBeginning(sought);
    const auto matches = [&](const QTreeWidgetItem& item, int column) {
        QString cell = item.text(column).trimmed();
        if (IsNumber(cell) && !(sameLength && column == sorted)) return cell == sought;
        if (cell.contains(u'$')) cell.remove(u',').remove(u'$'); // "1250" finds $1,250.00
        return cell.contains(start);
    };
    QTreeWidgetItem* found = nullptr;
    for (int row = 0; row < list->topLevelItemCount() && !found; ++row)
        if (list->topLevelItem(row)->text(sorted).trimmed().compare(sought, Qt::CaseInsensitive) == 0)
            found = list->topLevelItem(row);
    for (int row = 0; row < list->topLevelItemCount() && !found; ++row)
        if (matches(*list->topLevelItem(row), sorted)) found = list->topLevelItem(row);
    for (int row = 0; row < list->topLevelItemCount() && !found; ++row)
        for (int column = 0; column < headings.size() && !found; ++column)
            if (column != sorted && matches(*list->topLevelItem(row), column))
                found = list->topLevelItem(row);
    const bool descends = list->header()->sortIndicatorOrder() == Qt::DescendingOrder;
    for (int row = 0; row < list->topLevelItemCount() && !found; ++row) {
        const QString cell = list->topLevelItem(row)->text(sorted).trimmed();
        const int order = sameLength && IsNumber(cell)
                              ? cell.left(sought.size()).compare(sought, Qt::CaseInsensitive)
                              : Compare(cell, LikeCell(cell, sought));
        if (descends ? order < 0 : order > 0) found = list->topLevelItem(row);
    }
    return found;
}

void PickList::Find() {
    list->setCurrentItem(RowOf(find->Text().trimmed()));
}

void PickList::Choose() {
    const QTreeWidgetItem* item = list->currentItem();
    if (!item) return QApplication::beep();
    QStringList row;
    for (int column = 0; column < headings.size(); ++column) row << item->text(column);
    if (Chosen) Chosen(row);
    Done();
}

// "9/15" finds 09/15/2010.
QRegularExpression WordBeginning(const QString& sought) {
    return QRegularExpression(QStringLiteral("(?:^|\\s)0?") + QRegularExpression::escape(sought),
                              QRegularExpression::CaseInsensitiveOption);
}

QStringList PickRow(const QString& caption, const QStringList& headings, const QList<QStringList>& rows) {
    if (rows.isEmpty()) {
        AppMsgBox(QStringLiteral("The list is empty."), InformationIcon, caption);
        return {};
    }
    QStringList chosen;
    PickList list(caption, headings, rows);
    list.Chosen = [&chosen](const QStringList& row) { chosen = row; };
    list.Run();
    return chosen;
}

QString PickFrom(const CodeList& list, Codes kind, const QString& caption) {
    QList<QStringList> rows;
    for (const CodeAndName& row : list) rows.append({row.Code, row.Name});
    return PickRow(caption, {HeadingOf(kind), QStringLiteral("Name")}, rows).value(0);
}

QString PickCode(Codes kind, const CodeContext& context) {
    const auto own = PickerOf(kind, context);
    return own ? own(context) : PickFrom(ListOf(kind, context), kind, CaptionOf(kind));
}

#include "shared/window/Typing.h"

#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/window/CodeTree.h"
#include "shared/window/Selection.h"
#include "shared/window/Window.h"
#include <QCalendarWidget>
#include <QClipboard>
#include <QMenu>
#include <QMimeData>
#include <QPainter>
#include <QStyledItemDelegate>

static bool IsNumber(const TypingRules& rules) {
    return rules.Filter == KeyFilter::Number || rules.Filter == KeyFilter::Percentage ||
           rules.Filter == KeyFilter::SignedAmount;
}

QString TypedInNumber(const QKeyEvent& typed) {
    const bool isPoint = typed.text() == u"," && typed.modifiers().testFlag(Qt::KeypadModifier);
    return isPoint ? QStringLiteral(".") : typed.text();
}

QString TypingRules::Accepted(const QKeyEvent& typed, const QString& before) const {
    const bool isNumber = IsNumber(*this), isFirst = before.trimmed().isEmpty();
    QStringView parting;
    if (!before.isEmpty() && before.back().isDigit())
        parting = isNumber ? u",:;/" : Count ? u".,:;/" : Filter == KeyFilter::Date ? u".,:; " : u"";
    QString accepted;
    for (QChar key : isNumber ? TypedInNumber(typed) : typed.text()) {
        if (isNumber && isFirst && key == u'(') key = u'-'; // (50.00)
        if (!Letters.isEmpty()) {
            key = key.toUpper();
            if (!Letters.contains(key)) continue;
        } else if (Filter && !parting.contains(key)) {
            key = FilterKeyAscii(key, *Filter);
            if (key.isNull()) continue;
        }
        accepted += key;
    }
    return accepted;
}

std::optional<QString> TypingRules::Pasted(const QString& text) const {
    if (!Letters.isEmpty()) {
        const QString letter = text.trimmed().toUpper();
        return letter.size() == 1 && Letters.contains(letter) ? std::optional(letter) : std::nullopt;
    }
    if (Filter && *Filter != KeyFilter::Any) {
        const std::optional<QString> value = ReadWhole(text, *Filter);
        return value && Size > 0 && value->size() > Longest() ? std::nullopt : value;
    }
    static const QRegularExpression lineEnds(QStringLiteral("[\\r\\n\\t]+"));
    QString line = text;
    while (line.endsWith(u'\n') || line.endsWith(u'\r')) line.chop(1);
    return line.replace(lineEnds, QStringLiteral(" "));
}

QString TypingRules::Problem(const QString& typed) const {
    // Slips that would be read as another amount: 12..50 as 12.00, 5$12.34 as 512.34, a mere sign as 0.
    if (IsNumber(*this) && typed.contains(QRegularExpression(QStringLiteral("[-\\d]"))) &&
        !ReadWhole(typed, *Filter))
        return QStringLiteral("\"%1\" is not a number.").arg(typed.trimmed());
    if (Count && typed.contains(QRegularExpression(QStringLiteral("[.,:;/]"))) && !ReadWhole(typed, *Filter))
        return QStringLiteral("\"%1\" is not a whole number.").arg(typed.trimmed());
    if (Amount && !IsWithinAmounts(typed))
        return QStringLiteral("%1 is too much.  The largest amount is $999,999,999.99.").arg(typed.trimmed());
    if (const QString code = IsInvoice ? FormatKey(typed, Longest()).trimmed() : QString();
        code.size() > Size && code.contains(QRegularExpression(QStringLiteral("[A-Z]"))))
        return QStringLiteral("%1 is too long. An invoice number with letters has up to %2 characters.")
            .arg(code)
            .arg(Size);
    if (!Calendar || typed.trimmed().isEmpty()) return {};
    const QDate date = ParseDateEntry(Formed(typed));
    if (!date.isValid() && ParseDateEntry(typed + QStringLiteral("/2000")).isValid()) // 8/28, in March
        return QStringLiteral("\"%1\" has no year.").arg(typed.trimmed());
    // 9/15/0010, 9/15/20100, and 9/12/10 typed into another date: 09/9/12/10/2010
    const bool isSlip =
        date.isValid() && (date.year() < 1900 || date.year() > 2099 ||
                           typed.contains(QRegularExpression(QStringLiteral("(\\d+\\D+){3}\\d"))));
    return isSlip || !date.isValid() ? QStringLiteral("\"%1\" is not a date.").arg(typed.trimmed())
                                     : QString();
}

QString ProcessingDate() {
    FollowControlInfo();
    return DateText(ControlInfo().SysDate());
}

// A day and month without their year are the last ones, up to the processing date. What lies ahead or months back needs
// its year.
QDate TypedDate(QString typed) {
    if (const QDate date = ParseDateEntry(typed); date.isValid()) return date;
    if (static const QRegularExpression digits(QStringLiteral("^\\d{3,4}$")); typed.contains(digits))
        typed.insert(typed.size() - 2, u'/');
    const QDate now = ControlInfo().SysDate();
    for (const int year : {now.year(), now.year() - 1})
        if (const QDate last = ParseDateEntry(typed + u'/' + QString::number(year));
            last.isValid() && last <= now && last.daysTo(now) <= 60)
            return last;
    return {};
}

QString DateWithYear(const QString& typed) {
    return DateText(ParseDateEntry(typed));
}

QString DecimalText(double value, int decimals) {
    return QLocale(QLocale::English, QLocale::UnitedStates).toString(FNR(value, decimals), 'f', decimals);
}

TypingEdit::TypingEdit(QWidget* parent, const TypingRules* rules) : QLineEdit(parent) {
    Use(rules);
    connect(this, &QLineEdit::textEdited, this, [this] { ClickSelects = false; });
}

void TypingEdit::Use(const TypingRules* newRules) {
    rules = newRules;
    codes.reset();
    ShowButton();
}

void TypingEdit::ShowButton() {
    delete button;
    button = nullptr;
    if (!rules || !rules->Offers()) return;
    button = addAction(OfferIcon(*rules, palette().color(QPalette::Text)), TrailingPosition);
    button->setToolTip(QStringLiteral("Choose from the list (F2)"));
    connect(button, &QAction::triggered, this, [this] {
        if (Offer && !isReadOnly()) Offer();
    });
}

void TypingEdit::SetCharacters(int count) {
    characters = count;
    setSizePolicy(fills && characters >= 18 ? QSizePolicy::Expanding : QSizePolicy::Maximum,
                  QSizePolicy::Fixed);
    updateGeometry();
}

void TypingEdit::FillLine() {
    fills = true;
    SetCharacters(characters);
}

QSize TypingEdit::sizeHint() const {
    QSize size = QLineEdit::sizeHint();
    if (characters > 0)
        size.setWidth(fontMetrics().horizontalAdvance(u'0') * (characters + 2) +
                      (button ? size.height() : 0));
    return size;
}

QSize TypingEdit::minimumSizeHint() const {
    QSize size = sizeHint();
    const int least = fills ? 12 : 24;
    if (characters > least) size.setWidth(fontMetrics().horizontalAdvance(u'0') * least);
    return size;
}

// The line edit would take some keys for itself, Undo for one, before the window sees them.
bool TypingEdit::event(QEvent* event) {
    if (event->type() == QEvent::KeyPress) {
        if (BeforeKey && !BeforeKey()) return true;
        if (Key && Key(static_cast<QKeyEvent*>(event))) return true;
    }
    return QLineEdit::event(event);
}

void TypingEdit::keyPressEvent(QKeyEvent* event) {
    const bool offer = event->key() == Qt::Key_F2 ||
                       (event->key() == Qt::Key_Down && event->modifiers().testFlag(Qt::AltModifier));
    if (offer && Offer) {
        if (!isReadOnly()) Offer();
        return;
    }
    if (!rules || isReadOnly()) return QLineEdit::keyPressEvent(event);
    if (event->matches(QKeySequence::Paste)) {
        return Paste(QGuiApplication::clipboard()->text());
    }
    const QString typed = event->text();
    const bool isText = !typed.isEmpty() && typed[0].isPrint() &&
                        !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    if (!isText) {
        const bool isBackspace = event->key() == Qt::Key_Backspace;
        if (isBackspace && !hasSelectedText())
            word.chop(1);
        else if (isBackspace || event->key() == Qt::Key_Delete)
            word.clear();
        // An account has to exist, so the last digit goes as well as what was completed after it.
        if (isBackspace && isCompleted && hasSelectedText() && rules->Filter == KeyFilter::Digits)
            setSelection(selectionStart() - 1, int(selectedText().size()) + 1);
        return QLineEdit::keyPressEvent(event);
    }
    isCompleted = false;
    const QString accepted =
        rules->Accepted(*event, text().left(hasSelectedText() ? selectionStart() : cursorPosition()));
    if (!rules->Letters.isEmpty() && GoesOn(typed, !accepted.isEmpty())) return;
    if (accepted.isEmpty()) {
        QApplication::beep();
        return;
    }
    if (!rules->Letters.isEmpty()) selectAll();
    if (rules->Filter == KeyFilter::UpperCode && !hasSelectedText() && text().startsWith(u' ')) {
        // The blanks before a number would leave no room for a further digit.
        const int fromEnd = int(text().size()) - cursorPosition();
        selectAll();
        insert(text().trimmed());
        setCursorPosition(int(text().size()) - fromEnd);
    }
    QKeyEvent taken(QEvent::KeyPress, event->key(), event->modifiers(), accepted);
    QLineEdit::keyPressEvent(&taken);
    Complete();
}

static const CodeAndName* Named(const CodeList& rows, const QString& beginning) {
    for (const CodeAndName& row : rows) {
        QString initials;
        for (const QString& part : row.Name.split(u' ', Qt::SkipEmptyParts)) initials += part[0];
        for (const QString& name : {row.Name, initials}) // "co" is Change Order
            if (name.startsWith(beginning, Qt::CaseInsensitive)) return &row;
    }
    return nullptr;
}

// Where one letter is taken, a word counts as its first one: "materials" are M, neither L nor S. A second letter corrects
// the first, unless some name begins so. What Backspace has taken comes back when its word goes on.
bool TypingEdit::GoesOn(const QString& typed, bool isAccepted) {
    const QString longer = (hasSelectedText() ? QString() : word.isEmpty() ? text() : word) + typed;
    const CodeAndName* meant = longer.size() > 1 ? Named(Listed(), longer) : nullptr;
    const bool corrects = text().isEmpty() || typed[0].isDigit() || (isAccepted && longer.size() < 3);
    if (!meant && corrects) {
        word = isAccepted ? typed : QString();
        return false;
    }
    word = longer;
    if (!meant) QApplication::beep();
    if (meant && text().isEmpty()) {
        setText(meant->Code);
        Q_EMIT textEdited(text());
    }
    return true;
}

void TypingEdit::Paste(const QString& pasted) {
    if (pasted.isEmpty() || isReadOnly()) return;
    const std::optional<QString> value = rules ? rules->Pasted(pasted) : pasted;
    if (!value) {
        AppMsgBox(QStringLiteral("\"%1\" cannot be entered here.").arg(pasted.simplified().left(60)),
                  InformationIcon, CaptionOver(this));
        return;
    }
    if (rules && rules->IsWhole()) selectAll();
    insert(*value);
    Q_EMIT textEdited(text());
}

void TypingEdit::contextMenuEvent(QContextMenuEvent* event) {
    QMenu* menu = createStandardContextMenu();
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (QAction* paste : menu->actions()) {
        if (!paste->text().startsWith(u"&Paste")) continue;
        paste->disconnect(this);
        connect(paste, &QAction::triggered, this, [this] { Paste(QGuiApplication::clipboard()->text()); });
    }
    menu->popup(event->globalPos());
}

void TypingEdit::dropEvent(QDropEvent* event) {
    setFocus(Qt::MouseFocusReason);
    if (BeforeKey && !BeforeKey()) return;
    setCursorPosition(cursorPositionAt(event->position().toPoint()));
    Paste(event->mimeData()->text());
    event->setDropAction(Qt::CopyAction);
    event->accept();
}

const CodeList& TypingEdit::Listed() {
    if (!codes && !(rules->List && SayErrors([this] { codes = rules->List(); }, CaptionOver(this))))
        codes.emplace(); // not asked for again at each key
    return *codes;
}

// What is added is selected, so that typing on replaces it. What is on file as it was typed stays, also as a code
// where the list is by name, and digits become no other ones: a new job 13 is neither 13B nor 130000, and LOT1 is not
// LOT12. Only account numbers are completed, and of several none is taken for the one that was meant: a name that several
// bear ends before the code.
void TypingEdit::Complete() {
    const QString typed = text();
    if (!rules || !rules->List || typed.isEmpty() || cursorPosition() < typed.size()) return;
    if (typed.size() == 1) codes.reset(); // a refused text is typed anew
    const auto isNumber = [](const QString& code) {
        return std::all_of(code.begin(), code.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
    };
    const bool digits = isNumber(typed), isCode = rules->Filter == KeyFilter::UpperCode;
    const CodeAndName* found = nullptr;
    int matches = 0;
    QString completed;
    for (const CodeAndName& row : Listed()) {
        for (const QString& known : {row.Code, row.Name, NameAlone(row)})
            if (known.trimmed().compare(typed, Qt::CaseInsensitive) == 0) return;
        if (!row.Code.startsWith(typed, Qt::CaseInsensitive) || (digits && !isNumber(row.Code))) continue;
        if (isCode && typed.back().isDigit() && row.Code[typed.size()].isDigit()) return;
        if (matches++ == 0) {
            found = &row;
            completed = row.Code;
        } else if (NameAlone(row).compare(NameAlone(*found), Qt::CaseInsensitive) == 0) {
            completed = NameAlone(*found); // several bear it
        }
    }
    if (completed.size() <= typed.size() || (digits && matches > 1) || (rules->Known && rules->Known(typed)))
        return;
    isCompleted = true;
    setText(completed);
    setSelection(int(text().size()), int(typed.size() - text().size())); // the cursor stays where it was
    Q_EMIT textEdited(text());
}

// A "word" of $1,250.55 is the 1 alone, one of 37-0000175 the 37, and typing over it would leave the rest.
bool TypingEdit::IsValue() const {
    static const QRegularExpression letter(QStringLiteral("\\pL"));
    return (rules && rules->IsWhole()) || !text().contains(letter);
}

void TypingEdit::mouseDoubleClickEvent(QMouseEvent* event) {
    if (rules && rules->Pick && Offer && !isReadOnly()) return Offer();
    pressed = cursorPositionAt(event->position().toPoint());
    clickedAt = 0;
    QLineEdit::mouseDoubleClickEvent(event);
    if (!IsValue()) return;
    selectAll();
    ClickSelects = true;
}

void TypingEdit::focusInEvent(QFocusEvent* event) {
    codes.reset();
    if (event->reason() != Qt::ActiveWindowFocusReason) { // a look at another window
        isCompleted = false;
        word.clear();
    }
    clickedInto = event->reason() == Qt::MouseFocusReason;
    QLineEdit::focusInEvent(event);
    const bool isBack = event->reason() == Qt::ActiveWindowFocusReason ||
                        event->reason() == Qt::MenuBarFocusReason || event->reason() == Qt::OtherFocusReason;
    if (isBack && selected.Length > 0 && selected.Text == text())
        setSelection(selected.Start, selected.Length);
}

// A click beside all fields takes the focus for a moment only: what was selected still is. After a message one goes on
// where one was, and with a text that is half typed also after a look at another program.
void TypingEdit::focusOutEvent(QFocusEvent* event) {
    isPressed = false;
    clickedAt = 0;
    selected = {text(), selectionStart(), int(selectedText().size())};
    const QWidget* modal = QApplication::activeModalWidget();
    const bool goesOn = event->reason() == Qt::ActiveWindowFocusReason &&
                        ((modal && modal != window()) || selected.Length < text().size());
    if (!goesOn && event->reason() != Qt::PopupFocusReason) ClickSelects = true;
    QLineEdit::focusOutEvent(event);
}

void TypingEdit::mousePressEvent(QMouseEvent* event) {
    isPressed = true;
    // Two clicks at one digit, too slow for a double one, mean the whole value too. The third sets the cursor.
    const bool isLeft = event->button() == Qt::LeftButton;
    const bool isLate = isLeft && IsValue() && selectedText() == text() &&
                        event->timestamp() - clickedAt < 1000 &&
                        2 * std::abs(event->position().x() - clicked) < fontMetrics().averageCharWidth();
    if (isLate) ClickSelects = clickedInto = true;
    clickedAt = isLeft && !isLate ? event->timestamp() : 0;
    clicked = event->position().x();
    pressed = event->modifiers() & Qt::ShiftModifier ? -1 : cursorPositionAt(event->position().toPoint());
    QLineEdit::mousePressEvent(event);
}

// The hand moves a little while it clicks. Only a longer way selects a part, from where it began: the whole text
// has been selected meanwhile.
void TypingEdit::mouseMoveEvent(QMouseEvent* event) {
    if (!isPressed) return; // the click has opened the entry
    if (event->buttons() & Qt::LeftButton && pressed >= 0) {
        const QPointF way = event->globalPosition() - event->points().first().globalPressPosition();
        if (std::abs(way.x()) < fontMetrics().averageCharWidth()) return;
        if (SelectsAll()) setCursorPosition(pressed);
        pressed = -1;
    }
    QLineEdit::mouseMoveEvent(event);
}

void TypingEdit::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::MiddleButton) {
        if (!QGuiApplication::clipboard()->supportsSelection()) return;
        clickedInto = ClickSelects = false;
        setCursorPosition(cursorPositionAt(event->position().toPoint()));
        if (!BeforeKey || BeforeKey()) Paste(QGuiApplication::clipboard()->text(QClipboard::Selection));
        return;
    }
    QLineEdit::mouseReleaseEvent(event);
    // The click that enters a field selects its text, unless it has selected a part.
    if (SelectsAll() && !hasSelectedText()) selectAll();
    clickedInto = ClickSelects = isCompleted = false;
    word.clear();
}

namespace {

class RowDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        const QSize size = QStyledItemDelegate::sizeHint(option, index);
        return {size.width(), std::max(size.height(), RowHeight(option.widget))};
    }
};

} // namespace

void CodeTree::keyPressEvent(QKeyEvent* event) {
    const QString text = event->text();
    if (Typed && !text.isEmpty() && text[0].isPrint() && text[0] != u' ' &&
        !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier))) {
        Typed->Focus();
        QApplication::sendEvent(Typed->Widget(), event);
        return;
    }
    if (!IsTouched) search.Restart(); // rows have been moved
    const bool moves = event->key() >= Qt::Key_Home && event->key() <= Qt::Key_PageDown;
    IsTouched |= moves || event->key() < Qt::Key_Escape; // not on the way out, by Enter for one
    const auto goTo = [this](int row) { setCurrentItem(topLevelItem(row)); };
    if (!search.Take(*event, *model(), currentIndex().row(), goTo)) QTreeWidget::keyPressEvent(event);
}

void CodeTree::focusInEvent(QFocusEvent* event) {
    search.Enter(*event);
    QTreeWidget::focusInEvent(event);
}

void CodeTree::mousePressEvent(QMouseEvent* event) {
    IsTouched = true;
    QTreeWidget::mousePressEvent(event);
}

int RowHeight(const QWidget* widget) {
    return widget->fontMetrics().height() + 8;
}

void UseRowHeight(QWidget* list) {
    if (auto* box = qobject_cast<QComboBox*>(list)) box->setItemDelegate(new RowDelegate(box));
    if (auto* view = qobject_cast<QAbstractItemView*>(list)) view->setItemDelegate(new RowDelegate(view));
}

QIcon OfferIcon(const TypingRules& rules, const QColor& color) {
    QPixmap picture(64, 64);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(color, 5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    if (rules.List && !rules.Pick) {
        painter.drawPolyline(QPolygonF({{18, 26}, {32, 40}, {46, 26}}));
    } else if (rules.Calendar) {
        painter.drawRoundedRect(QRectF(12, 16, 40, 36), 4, 4);
        painter.drawLine(12, 27, 52, 27);
        painter.drawLine(22, 10, 22, 18);
        painter.drawLine(42, 10, 42, 18);
    } else {
        painter.setBrush(color);
        for (int x : {16, 32, 48}) painter.drawEllipse(QPointF(x, 36), 2, 2);
    }
    return QIcon(picture);
}

namespace {

// Below the place if there is room on the screen, else above it.
void DropUnder(QWidget* popup, QWidget* widget, const QRect& under) {
    const QRect screen = widget->screen()->availableGeometry();
    QPoint at = widget->mapToGlobal(under.bottomLeft() + QPoint(0, 1));
    if (at.y() + popup->height() > screen.bottom())
        at.setY(std::max(screen.top(), widget->mapToGlobal(under.topLeft()).y() - popup->height()));
    at.setX(std::clamp(at.x(), screen.left(), std::max(screen.left(), screen.right() - popup->width())));
    popup->move(at);
    popup->show();
}

class ListDown : public CodeTree {
public:
    ListDown(QWidget* parent, std::function<void(const QString&)> chosen)
        : CodeTree(parent), chosen(std::move(chosen)) {
        setWindowFlags(Qt::Popup);
        setAttribute(Qt::WA_DeleteOnClose);
        setObjectName(QStringLiteral("lstDown"));
        setHeaderHidden(true);
        setRootIsDecorated(false);
        setUniformRowHeights(true);
        setAllColumnsShowFocus(true);
        setMouseTracking(true);
        UseRowHeight(this);
        connect(this, &QTreeWidget::itemClicked, this, [this] { Take(); });
    }

protected:
    // A click beside it. Qt closes only popups that don't scroll.
    bool event(QEvent* event) override {
        if (event->type() == QEvent::MouseButtonPress) close();
        return CodeTree::event(event);
    }
    void keyPressEvent(QKeyEvent* event) override {
        switch (event->key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
        case Qt::Key_Tab:
            return Take();
        case Qt::Key_Escape:
            close();
            return;
        default:
            CodeTree::keyPressEvent(event);
        }
    }
    bool focusNextPrevChild(bool) override {
        Take();
        return true;
    }

private:
    void Take() {
        const QTreeWidgetItem* item = currentItem();
        const QString code = item ? item->data(0, Qt::UserRole).toString() : QString();
        const auto take = chosen;
        const QString title = parentWidget()->windowTitle();
        close();
        if (item) SayErrors([&] { take(code); }, title);
    }
    std::function<void(const QString&)> chosen;
};

} // namespace

void DropDownList(QWidget* widget, const QRect& under, const CodeList& rows, const QString& current,
                  std::function<void(const QString&)> chosen) {
    auto* list = new ListDown(widget->window(), std::move(chosen));
    list->setFont(widget->font());
    const bool named =
        std::any_of(rows.begin(), rows.end(), [](const CodeAndName& row) { return !row.Name.isEmpty(); });
    list->setColumnCount(named ? 2 : 1);
    QList<QTreeWidgetItem*> items;
    const QString typed = current.trimmed();
    QTreeWidgetItem* chosenItem = nullptr;
    for (const CodeAndName& row : rows) {
        auto* item = new QTreeWidgetItem(QStringList{row.Code.trimmed(), row.Name});
        item->setData(0, Qt::UserRole, row.Code);
        const QString code = row.Code.trimmed();
        if (!typed.isEmpty() && code.startsWith(typed, Qt::CaseInsensitive) &&
            (!chosenItem || (code.size() == typed.size() && chosenItem->text(0).size() != code.size())))
            chosenItem = item; // the first that begins so, unless there is the very code
        items.append(item);
    }
    list->addTopLevelItems(items);
    if (!items.isEmpty()) list->setCurrentItem(chosenItem ? chosenItem : items.first());
    list->resizeColumnToContents(0);
    if (named) list->resizeColumnToContents(1);
    const int wanted = list->columnWidth(0) + (named ? list->columnWidth(1) : 0) + 2 * list->frameWidth() +
                       list->style()->pixelMetric(QStyle::PM_ScrollBarExtent) + 4;
    const int rowHeight = items.isEmpty() ? 20 : list->visualItemRect(items.first()).height();
    list->resize(std::clamp(wanted, under.width(), widget->screen()->availableSize().width() / 2),
                 rowHeight * std::clamp(int(rows.size()), 1, 12) + 2 * list->frameWidth() + 2);
    DropUnder(list, widget, under);
    if (chosenItem) list->scrollToItem(chosenItem);
    list->setFocus(Qt::PopupFocusReason);
}

void DropDownCalendar(QWidget* widget, const QRect& under, const QDate& current,
                      std::function<void(const QDate&)> chosen) {
    auto* calendar = new QCalendarWidget(widget->window());
    calendar->setWindowFlags(Qt::Popup);
    calendar->setAttribute(Qt::WA_DeleteOnClose);
    calendar->setObjectName(QStringLiteral("calendar"));
    calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    calendar->setGridVisible(false);
    calendar->setDateEditEnabled(false); // digits are for the field
    if (current.isValid()) calendar->setSelectedDate(current);
    const auto take = [calendar, chosen = std::move(chosen)](const QDate& date) {
        const auto use = chosen;
        calendar->close();
        SayErrors([&] { use(date); });
    };
    QObject::connect(calendar, &QCalendarWidget::clicked, calendar, take);
    QObject::connect(calendar, &QCalendarWidget::activated, calendar, take);
    calendar->resize(calendar->sizeHint());
    DropUnder(calendar, widget, under);
    calendar->setFocus(Qt::PopupFocusReason);
}

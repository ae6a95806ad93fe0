#include "shared/window/Form.h"

#include "shared/Session.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/ReportWindow.h"
#include "shared/window/TypedSearch.h"
#include "shared/window/Window.h"
#include <QCheckBox>
#include <QDir>
#include <QFileDialog>
#include <QGroupBox>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QStylePainter>

Form::Form(Window* window, QWidget* parent) : QWidget(parent), window(window), grid(new QGridLayout(this)) {
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setColumnStretch(1, 1);
    grid->setAlignment(Qt::AlignTop);
}

Form& Form::Beside() {
    beside = line;
    return *this;
}

QBoxLayout* Form::Line(bool whole, const QString& label, QWidget* buddy) {
    lastLabel = nullptr;
    if (!label.isEmpty()) {
        lastLabel = new QLabel(label, this);
        lastLabel->setBuddy(buddy);
    }
    if (beside) {
        beside = false;
        if (lastLabel) {
            line->insertSpacing(line->count() - 1, fontMetrics().averageCharWidth());
            line->insertWidget(line->count() - 1, lastLabel);
        }
        return line;
    }
    line = new QHBoxLayout;
    const int row = grid->rowCount();
    if (lastLabel) grid->addWidget(lastLabel, row, 0);
    if (whole) {
        grid->addLayout(line, row, 0, 1, 2);
    } else {
        grid->addLayout(line, row, 1);
        line->addStretch(1);
        if (atRight) line->addStrut(TypingEdit(this).sizeHint().height()); // lines up with fields beside
    }
    return line;
}

void Form::Grow() {
    grid->setAlignment({});
    if (!outer) return;
    outer->grid->setRowStretch(rowInOuter, 1);
    outer->Grow();
}

Form* Form::Inner(QWidget* parent) {
    auto* inner = new Form(window, parent);
    inner->outer = this;
    inner->rowInOuter = grid->rowCount() - 1;
    inner->box = parent == this ? inner : parent;
    return inner;
}

namespace {

// A caption beside a field, or a box to tick: it may be wider than it needs.
bool IsCaption(const QWidget* widget) {
    const auto* label = qobject_cast<const QLabel*>(widget);
    const auto* button = qobject_cast<const QAbstractButton*>(widget);
    return label ? label->buddy() != nullptr : button && button->isCheckable();
}

// What stands beside one another begins below that of the line before, where both hold the same.
void AlignLines(const QGridLayout& grid) {
    QList<QList<QWidget*>> alike;
    const auto align = [&alike] {
        for (qsizetype place = 0; alike.size() > 1 && place + 1 < alike.first().size(); ++place) {
            if (!IsCaption(alike.first()[place])) continue;
            int width = 0;
            for (const QList<QWidget*>& line : std::as_const(alike))
                width = std::max(width, line[place]->sizeHint().width());
            for (const QList<QWidget*>& line : std::as_const(alike)) line[place]->setMinimumWidth(width);
        }
        alike.clear();
    };
    const auto isSame = [](const QWidget* one, const QWidget* other) {
        return one->metaObject() == other->metaObject() &&
               (IsCaption(one) || one->sizeHint().width() == other->sizeHint().width());
    };
    for (int row = 0; row < grid.rowCount(); ++row) {
        QLayoutItem* item = grid.itemAtPosition(row, 1);
        const QLayout* layout = item ? item->layout() : nullptr;
        QList<QWidget*> line;
        for (int i = 0; layout && i < layout->count(); ++i)
            if (QWidget* widget = layout->itemAt(i)->widget(); widget && !widget->isHidden()) line += widget;
        if (line.size() < 2) continue;
        if (!alike.isEmpty() &&
            !std::equal(line.begin(), line.end(), alike.first().begin(), alike.first().end(), isSame))
            align();
        alike += line;
    }
    align();
}

} // namespace

// The fields of a form and of the frames at its left begin at one place, and so do frames that stand under
// one another in lines of as many.
//
// Every width is set once: one that went to and fro would have the window laid out without end.
void Form::Align() {
    AlignLines(*grid);
    for (Form* page : std::as_const(pages)) page->Align();
    if (!outer || outer->pages.contains(this))
        SetLabelWidth(LabelWidth()); // the outer form does it for frames
    for (const QList<Form*>& line : std::as_const(frames))
        for (Form* frame : line) frame->Align();
    for (qsizetype first = 0, end; first < frames.size(); first = end) {
        const qsizetype across = frames[first].size();
        for (end = first + 1; end < frames.size() && frames[end].size() == across; ++end) {
        }
        for (qsizetype column = 0; column < across; ++column) {
            const QList<QList<Form*>> lines = frames.mid(first, end - first);
            int labels = 0, width = 0;
            for (const QList<Form*>& line : lines) labels = std::max(labels, line[column]->LabelWidth());
            for (const QList<Form*>& line : lines) {
                if (column > 0) line[column]->SetLabelWidth(labels);
                width = std::max(width, line[column]->box->sizeHint().width());
            }
            if (lines.size() == 1 || across == 1) continue; // alone it is as wide as its form
            for (const QList<Form*>& line : lines) line[column]->box->setMinimumWidth(width);
        }
    }
}

int Form::OwnLabelWidth() const {
    int width = 0;
    for (int row = 0; row < grid->rowCount(); ++row) {
        const QLayoutItem* item = grid->itemAtPosition(row, 0);
        const auto* label = item ? qobject_cast<const QLabel*>(item->widget()) : nullptr;
        if (label && !label->isHidden()) width = std::max(width, label->sizeHint().width());
    }
    return width;
}

// With those of the frames at the left; 0: there are no labels.
int Form::LabelWidth() const {
    int width = OwnLabelWidth();
    for (const QList<Form*>& line : frames)
        if (const int inner = line.first()->LabelWidth())
            width = std::max(width, inner + line.first()->Indent());
    return width;
}

void Form::SetLabelWidth(int width) {
    const int own = OwnLabelWidth() > 0 ? width : 0;
    if (grid->columnMinimumWidth(0) != own) {
        grid->setColumnMinimumWidth(0, own);
        for (QWidget* widget = this; widget && widget != window; widget = widget->parentWidget())
            widget->updateGeometry();
    }
    for (const QList<Form*>& line : std::as_const(frames))
        line.first()->SetLabelWidth(std::max(0, width - line.first()->Indent()));
}

int Form::Indent() const {
    return box == this ? 0 : box->contentsMargins().left() + box->layout()->contentsMargins().left();
}

Entry& Form::AddEntry(const char* name, const QString& label, QWidget* editor, FieldBase* field) {
    editor->setObjectName(QString::fromLatin1(name));
    QBoxLayout* place = Line(false, label, editor);
    place->insertWidget(place->count() - 1, editor);
    Entry& entry = window->Own(std::unique_ptr<Entry>(new Entry(window, editor, lastLabel)));
    entry.line = place;
    if (field) entry.Bind(*field);
    return entry;
}

Entry& Form::AddLine(const char* name, const QString& label, FieldBase* field, int characters, bool right) {
    auto* edit = new TypingEdit(this);
    edit->SetCharacters(characters);
    if (right) edit->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    Entry& entry = AddEntry(name, label, edit, field);
    entry.read = [edit] { return edit->text(); };
    entry.write = [edit](const QString& text) {
        const bool replaces = edit->hasSelectedText() && edit->selectedText() == edit->text();
        edit->setText(text);
        edit->setCursorPosition(0);
        if (replaces) edit->setSelection(int(text.size()), -int(text.size())); // typing still does
    };
    QObject::connect(edit, &QLineEdit::textEdited, edit, [&entry] { entry.UserChanged(); });
    edit->Offer = [&entry] { entry.Offer(); };
    edit->BeforeKey = [this] { return window->Settle(); };
    return entry;
}

Entry& Form::Text(const char* name, const QString& label, TextField field) {
    const int size = field ? field->Size() : 0;
    Entry& entry = AddLine(name, label, field, size ? std::min(size, 40) : 30, false);
    entry.FillLine();
    return size ? entry.Size(size) : entry;
}

Entry& Form::Path(const char* name, const QString& label, TextField field) {
    Entry& entry = AddLine(name, label, field, 55, false).Size(255);
    entry.FillLine();
    return entry.Pick([this, &entry] {
        return QDir::toNativeSeparators(QFileDialog::getExistingDirectory(window, QStringLiteral("Folder"),
                                                                          ResolveDataPath(entry.Text())));
    });
}

Entry& Form::Code(const char* name, const QString& label, TextField field, int width) {
    if (field && field->Size()) width = field->Size();
    return AddLine(name, label, field, width + 2, false)
        .Keys(KeyFilter::UpperCode)
        .Size(width)
        .As([width](const QString& text) { return FormatKey(text, width); });
}

Entry& Form::Amount(const char* name, const QString& label, AmountField field, int decimals) {
    Entry& entry = AddLine(name, label, field, 14, true);
    entry.rules.Amount = true;
    return entry.Keys(KeyFilter::Number).As([decimals](const QString& text) {
        return text.trimmed().isEmpty() ? QString()
                                        : AtoC(text, decimals).ToText(QStringLiteral("$"), decimals);
    });
}

Entry& Form::Percent(const char* name, const QString& label, DecimalField field, double minimum,
                     double maximum, int decimals) {
    return AddLine(name, label, field, 8, true).Keys(KeyFilter::Percentage).As([=](const QString& text) {
        return PercentageText(AsciiToPercentage(text, maximum, minimum, decimals), decimals);
    });
}

Entry& Form::Number(const char* name, const QString& label, NumberField field) {
    Entry& entry = AddLine(name, label, field, 8, false);
    FieldBase* const held = field;
    entry.rules.Count = dynamic_cast<Field<short>*>(held); // accounts, checks and the like are int
    return entry.Keys(KeyFilter::Digits);
}

Entry& Form::Decimal(const char* name, const QString& label, DecimalField field, int decimals) {
    return AddLine(name, label, field, 10, true).Keys(KeyFilter::Number).As([decimals](const QString& text) {
        return text.trimmed().isEmpty() ? QString() : DecimalText(TextToDouble(text), decimals);
    });
}

Entry& Form::Date(const char* name, const QString& label, DateField field) {
    Entry& entry = AddLine(name, label, field, 10, false);
    entry.rules.Calendar = true;
    return entry.Keys(KeyFilter::Date).As([](const QString& text) { return DateText(TypedDate(text)); });
}

Entry& Form::Password(const char* name, const QString& label) {
    Entry& entry = AddLine(name, label, nullptr, 20, false);
    static_cast<QLineEdit*>(entry.editor)->setEchoMode(QLineEdit::Password);
    return entry;
}

Entry& Form::Account(const char* name, const QString& label, NumberField field) {
    return Number(name, label, field)
        .Size(5)
        .As([](const QString& text) { return DigitsToNumber(text) ? text : QString(); })
        .List(Codes::Accounts)
        .ShowName();
}

Entry& Form::UserDefined(const char* name, const QString& label, int kind, TextField field) {
    const QString caption = label.trimmed().replace(u'&', QStringLiteral("&&"));
    Entry& entry = kind == 2 ? Amount(name, caption) : Text(name, caption, field);
    if (kind == 2 && field) entry.Bind(*field);
    if (kind != 1) return entry;
    return entry.Keys(KeyFilter::Number).As([](const QString& text) {
        return text.trimmed().isEmpty() ? QString() : QString::number(TextToDouble(text), 'g', 15);
    });
}

namespace {

// Who passes through with Enter adds no line. Who has typed or clicked there does.
class MemoEdit : public QPlainTextEdit {
public:
    using QPlainTextEdit::QPlainTextEdit;

protected:
    void focusInEvent(QFocusEvent* event) override {
        if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason)
            passing = event->reason() != Qt::MouseFocusReason;
        QPlainTextEdit::focusInEvent(event);
    }
    void keyPressEvent(QKeyEvent* event) override {
        const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (isEnter && passing && Session().EnterMovesBetweenFields) return event->ignore();
        passing = false;
        QPlainTextEdit::keyPressEvent(event);
    }

private:
    bool passing = true;
};

} // namespace

Entry& Form::Memo(const char* name, const QString& label, TextField field, int lines) {
    auto* edit = new MemoEdit(this);
    edit->setTabChangesFocus(true);
    edit->setMinimumHeight(edit->fontMetrics().lineSpacing() * (lines + 1));
    Entry& entry = AddEntry(name, label, edit, field);
    entry.line->setStretchFactor(edit, 100);
    if (lastLabel) lastLabel->setAlignment(Qt::AlignTop);
    entry.read = [edit] { return edit->toPlainText(); };
    entry.write = [edit](const QString& text) { edit->setPlainText(text); };
    QObject::connect(edit, &QPlainTextEdit::textChanged, edit, [&entry] { entry.UserChanged(); });
    return entry;
}

namespace {

// Left and Right choose among the options of a form, however they stand; Up and Down go on to other fields.
class OptionButton : public QRadioButton {
public:
    using QRadioButton::QRadioButton;

protected:
    void keyPressEvent(QKeyEvent* event) override {
        const bool forward = event->key() == Qt::Key_Right;
        if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down) return event->ignore();
        if (!forward && event->key() != Qt::Key_Left) return QRadioButton::keyPressEvent(event);
        QList<QRadioButton*> options =
            parentWidget()->findChildren<QRadioButton*>(Qt::FindDirectChildrenOnly);
        options.removeIf(
            [](const QRadioButton* option) { return !option->isVisible() || !option->isEnabled(); });
        if (QRadioButton* next = options.value(options.indexOf(this) + (forward ? 1 : -1))) {
            next->setFocus(forward ? Qt::TabFocusReason : Qt::BacktabFocusReason);
            next->click();
        }
    }
};

template <class Button>
void Tickable(Button* button, std::function<QString()>& read, std::function<void(const QString&)>& write) {
    read = [button] { return button->isChecked() ? QStringLiteral("Yes") : QStringLiteral("No"); };
    write = [button](const QString& text) { button->setChecked(TextToBoolean(text)); };
}

} // namespace

Entry& Form::CheckBox(const char* name, const QString& caption, YesNoField field) {
    auto* box = new QCheckBox(caption, this);
    Entry& entry = AddEntry(name, {}, box, field);
    Tickable(box, entry.read, entry.write);
    QObject::connect(box, &QCheckBox::clicked, box, [&entry] { entry.UserChanged(); });
    return entry;
}

Entry& Form::Option(const char* name, const QString& caption) {
    auto* option = new OptionButton(caption, this);
    Entry& entry = AddEntry(name, {}, option, nullptr);
    Tickable(option, entry.read, entry.write);
    QObject::connect(option, &QRadioButton::clicked, option, [&entry] { entry.UserChanged(); });
    return entry;
}

Entry& Form::Options(const char* name, const QStringList& captions) {
    auto* group = new QWidget(this);
    auto* column = new QVBoxLayout(group);
    column->setContentsMargins(0, 0, 0, 0);
    Entry& entry = AddEntry(name, {}, group, nullptr);
    QList<QRadioButton*> options;
    for (const QString& caption : captions) {
        auto* option = new OptionButton(caption, group);
        option->setObjectName(QString::fromLatin1(name) + QString::number(options.size()));
        column->addWidget(option);
        options.append(option);
        QObject::connect(option, &QRadioButton::clicked, option, [&entry] { entry.UserChanged(); });
        entry.items.append(QString(caption).remove(u'&'));
    }
    entry.read = [options, items = entry.items] {
        for (int i = 0; i < options.size(); ++i)
            if (options[i]->isChecked()) return items[i];
        return QString();
    };
    entry.write = [options, items = entry.items](const QString& text) {
        const qsizetype chosen = items.indexOf(text);
        for (int i = 0; i < options.size(); ++i) {
            options[i]->setAutoExclusive(chosen >= 0); // else one would stay chosen
            options[i]->setChecked(i == chosen);
            options[i]->setAutoExclusive(true);
        }
    };
    return entry;
}

namespace {

// Closed it is changed by letters only: the arrows go on to other fields, the wheel scrolls the page.
class ChoiceBox : public QComboBox {
public:
    explicit ChoiceBox(QWidget* parent) : QComboBox(parent) { setFocusPolicy(Qt::StrongFocus); }
    void showPopup() override {
        search.Restart();
        view()->installEventFilter(this);
        QComboBox::showPopup();
    }

protected:
    bool eventFilter(QObject* list, QEvent* event) override {
        if (event->type() != QEvent::KeyPress) return QComboBox::eventFilter(list, event);
        return search.Take(static_cast<QKeyEvent&>(*event), *model(), view()->currentIndex().row(),
                           [this](int row) { view()->setCurrentIndex(model()->index(row, 0)); });
    }
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
    // Its text is a value, which is read also where the arrow is pale.
    void paintEvent(QPaintEvent*) override {
        QStylePainter painter(this);
        QStyleOptionComboBox box;
        initStyleOption(&box);
        painter.drawComplexControl(QStyle::CC_ComboBox, box);
        box.palette.setBrush(QPalette::ButtonText, box.palette.text());
        painter.drawControl(QStyle::CE_ComboBoxLabel, box);
    }
    void keyPressEvent(QKeyEvent* event) override {
        const bool alt = event->modifiers().testFlag(Qt::AltModifier);
        switch (event->key()) {
        case Qt::Key_F2:
            return showPopup();
        case Qt::Key_Down:
            if (alt) return showPopup();
            [[fallthrough]];
        case Qt::Key_Up:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
        case Qt::Key_Home:
        case Qt::Key_End:
            return event->ignore();
        default:
            const auto goTo = [this](int row) {
                if (row == currentIndex()) return;
                setCurrentIndex(row);
                Q_EMIT activated(row);
            };
            if (!search.Take(*event, *model(), currentIndex(), goTo)) QComboBox::keyPressEvent(event);
        }
    }
    void focusInEvent(QFocusEvent* event) override {
        search.Enter(*event);
        QComboBox::focusInEvent(event);
    }

private:
    TypedSearch search;
};

} // namespace

Entry& Form::Choice(const char* name, const QString& label, const QStringList& items, TextField field) {
    auto* box = new ChoiceBox(this);
    box->addItems(items);
    UseRowHeight(box);
    Entry& entry = AddEntry(name, label, box, field);
    entry.items = items;
    entry.read = [box] { return box->currentText(); };
    entry.write = [box](const QString& text) { box->setCurrentIndex(box->findText(text)); };
    QObject::connect(box, &QComboBox::activated, box, [&entry] { entry.UserChanged(); });
    return entry;
}

Entry& Form::AddLabel(const char* name, const QString& label, FieldBase* field, bool right) {
    auto* shown = new QLabel(this);
    shown->setTextFormat(Qt::PlainText);
    if (right) {
        shown->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        shown->setMinimumWidth(fontMetrics().horizontalAdvance(u'0') * 16);
    }
    Entry& entry = AddEntry(name, label, shown, field);
    entry.read = [shown] { return shown->text(); };
    entry.write = [shown](const QString& text) { shown->setText(text); };
    return entry;
}

Entry& Form::Display(const char* name, const QString& label, FieldBase* field) {
    return AddLabel(name, label, field, false);
}

Entry& Form::Total(const char* name, const QString& label, AmountField field) {
    return AddLabel(name, label, field, true);
}

QLabel* Form::Note(const QString& text, const char* name) {
    auto* note = new QLabel(text, this);
    note->setObjectName(QString::fromLatin1(name));
    note->setTextFormat(Qt::PlainText);
    note->setWordWrap(true);
    note->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
    Line(true)->addWidget(note, 1);
    line->addSpacing(0); // what comes beside it stands before the last item
    return note;
}

QLabel* Form::Warning(const char* name) {
    QLabel* warning = Note({}, name);
    QSizePolicy room = warning->sizePolicy();
    room.setRetainSizeWhenHidden(true);
    warning->setSizePolicy(room);
    return warning;
}

QPushButton* Form::Button(const char* name, const QString& caption, std::function<void()> action) {
    auto* button = new QPushButton(caption, this);
    button->setObjectName(QString::fromLatin1(name));
    QObject::connect(button, &QPushButton::clicked, window, [this, action = std::move(action)] {
        if (window->FinishField()) window->Act(action);
    });
    QBoxLayout* place = Line(false);
    place->insertWidget(place->count() - 1, button);
    return button;
}

void Form::AddFrame(Form* frame) {
    if (frames.isEmpty() || frames.last().first()->rowInOuter != frame->rowInOuter)
        frames.append(QList<Form*>());
    frames.last().append(frame);
}

Form& Form::Frame(const QString& title) {
    auto* box = new QGroupBox(title, this);
    Line(true)->addWidget(box, 1);
    Form* inner = Inner(box);
    (new QVBoxLayout(box))->addWidget(inner);
    AddFrame(inner);
    return *inner;
}

Form& Form::Column() {
    QBoxLayout* place = Line(true);
    Form* inner = Inner(this);
    place->addWidget(inner, 1);
    AddFrame(inner);
    return *inner;
}

Form& Form::TableColumn(const QString& heading) {
    Form& column = Column();
    column.ofTable = true;
    line->setStretchFactor(&column, 0); // as wide as it needs
    column.Display("", {}).SetText(heading);
    return column;
}

Form& Form::Figures() {
    Form& figures = Column();
    figures.atRight = true;
    figures.grid->setContentsMargins(fontMetrics().averageCharWidth() * 2, 0, 0, 0);
    figures.setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred);
    return figures;
}

namespace {

// A click on a tab asks the window to turn the page.
class PageBar : public QTabBar {
public:
    explicit PageBar(std::function<void(int)> turn) : turn(std::move(turn)) { setFocusPolicy(Qt::NoFocus); }

protected:
    void mousePressEvent(QMouseEvent* event) override {
        const int page = tabAt(event->position().toPoint());
        if (event->button() == Qt::LeftButton && page >= 0) turn(page);
    }

private:
    std::function<void(int)> turn;
};

class Pages : public QTabWidget {
public:
    Pages(QWidget* parent, std::function<void(int)> turn) : QTabWidget(parent) {
        setTabBar(new PageBar(std::move(turn)));
    }
};

} // namespace

Form& Form::Page(const QString& caption) {
    if (!tabs) {
        tabs = new Pages(this, [this](int page) { window->TurnPage(*tabs, page); });
        QObject::connect(tabs, &QTabWidget::currentChanged, window, [shown = window] {
            if (shown->isVisible())
                shown->Body().Align(); // the font may have changed while the page was hidden
        });
        Line(true)->addWidget(tabs, 1);
        grid->setRowStretch(grid->rowCount() - 1, 1);
        Grow();
    }
    auto* page = new QWidget(tabs);
    Form* inner = Inner(page);
    (new QVBoxLayout(page))->addWidget(inner);
    tabs->addTab(page, caption);
    pages.append(inner);
    return *inner;
}

EntryGrid& Form::Grid(const char* name, int rows) {
    auto* table = new EntryGrid(window, this);
    table->setObjectName(QString::fromLatin1(name));
    table->rowsShown = rows;
    AddGrowing(table);
    return *table;
}

void Form::AddGrowing(QWidget* widget) {
    if (!dynamic_cast<EntryGrid*>(widget)) UseRowHeight(widget);
    Add(widget);
    grid->setRowStretch(grid->rowCount() - 1, 1);
    Grow();
}

RangeButton& Form::Range(const char* name, const QString& all, Codes kind,
                         std::function<CodeContext()> context) {
    return Range(name, all, [kind, context = std::move(context)](const QString& list) {
        QList<RangeChoice> choices{{kind, list, context ? context() : CodeContext()}};
        ChooseRanges(QStringLiteral("Select ") + CaptionOf(kind), choices);
        return choices.first().List;
    });
}

RangeButton& Form::Range(const char* name, const QString& all,
                         std::function<QString(const QString&)> choose) {
    auto* button = new RangeButton(this, all);
    button->setObjectName(QString::fromLatin1(name));
    QObject::connect(button, &QPushButton::clicked, window, [this, button, choose = std::move(choose)] {
        if (window->FinishField()) window->Act([&] { button->SetList(choose(button->List())); });
    });
    Line(true)->addWidget(button, 1);
    return *button;
}

void Form::Add(QWidget* widget, const QString& label) {
    if (label.isEmpty()) {
        Line(true)->addWidget(widget, 1);
    } else {
        QBoxLayout* place = Line(false, label, widget);
        place->insertWidget(place->count() - 1, widget);
    }
}

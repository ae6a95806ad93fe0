#include "shared/window/Entry.h"

#include "shared/window/MainWindow.h"
#include "shared/window/NameLabel.h"
#include "shared/window/PickList.h"
#include <QPainter>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QScopedValueRollback>

void NameLabel::paintEvent(QPaintEvent*) {
    const QRect place = contentsRect().marginsRemoved({margin(), 0, margin(), 0});
    const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, place.width());
    setToolTip(shown == text() ? QString() : text());
    QPainter painter(this);
    style()->drawItemText(&painter, place, int(Qt::AlignLeft | Qt::AlignVCenter), palette(), isEnabled(),
                          shown, foregroundRole());
}

void Entry::SetText(const QString& text) {
    known.reset();
    const QSignalBlocker quiet(editor);
    write(text);
    ShownByProgram();
    if (set) set(text);
    ShowNameNow();
}

// By the program. While the field is finished, its check may show it anew, but has not accepted it yet.
void Entry::ShownByProgram() {
    if (!editor->isEnabled()) UseColors();
    typed = touched = false;
    if (!finishing) former = read();
}

int Entry::Index() const {
    return int(items.indexOf(Text()));
}

void Entry::SetIndex(int index) {
    SetText(items.value(index));
}

Entry& Entry::Bind(FieldBase& field) {
    return Bind([&field] { return field.Text(); }, [&field](const QString& text) { field.SetText(text); });
}

Entry& Entry::Bind(std::function<QString()> getter, std::function<void(const QString&)> setter) {
    get = std::move(getter);
    set = std::move(setter);
    return *this;
}

Entry& Entry::ShowName(std::function<QString(const QString&)> newName) {
    name = newName ? std::move(newName) : [this](const QString& code) {
        if (rules.Name) return rules.Name(code);
        if (rules.List && !code.trimmed().isEmpty() && !known) known = rules.List();
        if (known)
            for (const CodeAndName& row : *known)
                if (row.Code.trimmed().compare(code.trimmed(), Qt::CaseInsensitive) == 0) return row.Name;
        return QString();
    };
    ShowNameNow();
    return *this;
}

bool Entry::IsGone() const {
    return !IsBlank() && named == Text() && name(named).isEmpty();
}

Entry& Entry::Key() {
    isKey = true;
    return *this;
}

Entry& Entry::BeforeKey() {
    isBeforeKey = true;
    return *this;
}

Entry& Entry::Enable(bool enabled, bool newApplies) {
    editor->setEnabled(enabled);
    applies = newApplies;
    UseColors();
    return *this;
}

// What cannot be typed is read all the same: the key of the open entry, and what the record holds. Of options that is
// the chosen one.
void Entry::UseColors() {
    const bool isRead = isKey || (get && applies);
    const bool isEnabled = editor->isEnabledTo(editor->parentWidget()); // where the whole form may not be
    if (label) label->setEnabled(isEnabled || isKey || (isRead && !IsBlank()));
    QList<QWidget*> parts;
    for (QRadioButton* option : editor->findChildren<QRadioButton*>()) parts << option;
    if (parts.isEmpty()) parts << editor;
    for (QWidget* part : std::as_const(parts)) {
        const auto* button = qobject_cast<QAbstractButton*>(part);
        part->setPalette({});
        QPalette colors;
        if (isRead && (!button || button->isChecked()))
            for (QPalette::ColorRole role : {QPalette::Text, QPalette::WindowText})
                colors.setColor(QPalette::Disabled, role, part->palette().color(QPalette::Active, role));
        part->setPalette(colors);
    }
}

Entry& Entry::Show(bool shown) {
    editor->setVisible(shown);
    if (label) label->setVisible(shown);
    if (nameLabel) nameLabel->setVisible(shown);
    return *this;
}

Entry& Entry::SetLabel(const QString& text) {
    if (label)
        label->setText(text);
    else if (auto* button = qobject_cast<QAbstractButton*>(editor))
        button->setText(text);
    return *this;
}

Entry& Entry::Characters(int width) {
    if (auto* line = dynamic_cast<TypingEdit*>(editor)) line->SetCharacters(width);
    if (auto* shown = qobject_cast<QLabel*>(editor))
        shown->setMinimumWidth(shown->fontMetrics().horizontalAdvance(u'0') * width);
    return *this;
}

void Entry::Focus() {
    window->TurnTo(editor);
    QWidget* target = editor;
    for (QRadioButton* option : editor->findChildren<QRadioButton*>())
        if (target == editor || option->isChecked()) target = option;
    target->setFocus(Qt::OtherFocusReason);
    if (auto* line = qobject_cast<QLineEdit*>(target)) line->selectAll(); // it may have had the focus already
}

void Entry::Clear() {
    const QSignalBlocker quiet(editor);
    write({});
    if (!finishing) named.clear(); // the next entry may have a code that is gone already
    ShownByProgram();
    ShowNameNow();
}

void Entry::Refresh() {
    if (!get) return;
    known.reset();
    const QSignalBlocker quiet(editor);
    write(rules.Formed(get()));
    ShownByProgram();
    ShowNameNow();
}

void Entry::Correct(const QString& text) {
    {
        const QSignalBlocker quiet(editor);
        write(text);
    }
    typed = true;
    Finish();
    if (auto* line = qobject_cast<QLineEdit*>(editor); line && window->focusWidget() == line)
        line->selectAll();
}

bool Entry::Finish() {
    if (rules.IfBlank && IsBlank()) {
        const QSignalBlocker quiet(editor);
        write(rules.IfBlank());
        typed = true;
    }
    if (typed) {
        if (const QString problem = rules.Problem(read()); !problem.isEmpty()) {
            window->Message(problem);
            static_cast<TypingEdit*>(editor)->selectAll();
            return false;
        }
        const QSignalBlocker quiet(editor);
        const QString text = rules.Formed(read());
        if (set) set(text);
        write(get ? rules.Formed(get()) : text);
        typed = false;
        ShowNameNow();
    }
    const auto isOther = [this] { return rules.Formed(read()) != OldText(); };
    const bool corrected = isOther();
    const QScopedValueRollback now(finishing, true);
    if (rules.Check) {
        const bool accepted = rules.Check();
        if (auto* line = qobject_cast<QLineEdit*>(editor); !accepted && line && window->focusWidget() == line)
            line->selectAll(); // to type another
        known.reset();         // the check may have added what was typed
        ShowNameNow();
        if (!accepted) return false;
    }
    if (rules.Corrected && corrected && isOther()) rules.Corrected(OldText());
    former = read();
    return true;
}

void Entry::Entered() {
    known.reset();
    ShowHint(rules.Describe());
    if (rules.Entering) rules.Entering(); // it may fill the field; typing then replaces that
    if (auto* line = qobject_cast<QLineEdit*>(editor); line && !line->hasSelectedText()) line->selectAll();
}

void Entry::RulesChanged() {
    former = read();
    auto* line = dynamic_cast<TypingEdit*>(editor);
    if (!line) return;
    line->Use(&rules);
    if (rules.Size == 0) return;
    line->setMaxLength(rules.Longest());
    if (line->Characters() > rules.Size + 2) line->SetCharacters(rules.Size + 2);
}

void Entry::UserChanged() {
    typed = touched = true;
    // A box that is ticked or a list that is chosen from is never left half typed.
    const bool isTyped = qobject_cast<QLineEdit*>(editor) || qobject_cast<QPlainTextEdit*>(editor);
    if (!isTyped && set) {
        set(read());
        typed = false;
    }
    SayErrors(
        [this] {
            ShowNameNow();
            if (rules.Changed) rules.Changed();
        },
        window->windowTitle());
    if (!isKey) window->UserChanged();
    if (!isTyped) window->Settle(); // the field before it, which a mouse has left for this one
}

void Entry::Offer() {
    SayErrors([this] { OfferNow(); }, window->windowTitle());
}

void Entry::OfferNow() {
    if (rules.Calendar)
        return DropDownCalendar(editor, editor->rect(), Date(),
                                [this](const QDate& date) { Choose(DateText(date)); });
    if (rules.List && !rules.Pick) {
        const CodeList rows = rules.List();
        if (rows.isEmpty()) {
            window->Message(rules.EmptyList);
            return;
        }
        return DropDownList(editor, editor->rect(), rows, Text(),
                            [this](const QString& code) { Choose(code); });
    }
    if (!rules.Pick) return;
    const QScopedValueRollback begin(PickList::Replaced, Text());
    const QString code = rules.Pick();
    if (!code.isEmpty()) Choose(code);
}

// As if it had been typed, and on to the next field. What stood there already changes nothing.
void Entry::Choose(const QString& code) {
    if (rules.Formed(code) != rules.Formed(read())) {
        {
            const QSignalBlocker quiet(editor);
            write(code);
        }
        UserChanged();
    }
    Focus();
    window->focusNextPrevChild(true);
}

void Entry::FillLine() {
    static_cast<TypingEdit*>(editor)->FillLine();
    line->setStretchFactor(editor, 1000);
}

void Entry::ShowNameNow() {
    if (!name) return;
    if (!nameLabel) {
        if (!line) return;
        nameLabel = new NameLabel(editor->parentWidget());
        nameLabel->setTextFormat(Qt::PlainText);
        nameLabel->setObjectName(editor->objectName() + QStringLiteral("Name"));
        line->insertWidget(line->indexOf(editor) + 1, nameLabel);
    }
    nameLabel->setText(name(Text()));
    if (!nameLabel->text().isEmpty()) named = Text();
    if (nameLabel->isVisible()) return; // the window has its size
    const int letter = nameLabel->fontMetrics().averageCharWidth();
    nameLabel->setMinimumWidth(std::clamp(nameLabel->sizeHint().width(), letter * 26, letter * 34));
}

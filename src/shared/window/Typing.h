#pragma once

#include "shared/data/Record.h"
#include "shared/values/Values.h"
#include <QLineEdit>
#include <functional>
#include <optional>

// A record's field of one of these types, as a form's field or a grid's column takes it; any other is an
// error of the compiler.
template <class... Types> class FieldOf {
public:
    FieldOf(std::nullptr_t = nullptr) {}
    template <class Kind>
    requires(std::derived_from<Kind, Field<Types>> || ...) FieldOf(Kind* field) : field(field) {}
    operator FieldBase*() const { return field; }
    FieldBase* operator->() const { return field; }

private:
    FieldBase* field = nullptr;
};
using TextField = FieldOf<QString>;
using NumberField = FieldOf<quint8, short, int>;
using DecimalField = FieldOf<double>;
using AmountField = FieldOf<Money>;
using DateField = FieldOf<QDate>;
using YesNoField = FieldOf<bool>;

enum class Codes; // Selection.h
struct CodeContext;

// How one field of a form, or one column of a grid, takes what a user types.
struct TypingRules {
    std::optional<KeyFilter> Filter;
    QString Letters; // takes one of these only
    int Size = 0;    // 0: any length
    bool IsInvoice = false;
    std::function<QString(const QString&)> Form;
    std::function<QString()> IfBlank;
    std::function<bool()> Check;
    std::function<void(const QString& former)> Corrected;
    std::function<void()> Entering;
    std::function<void()> Changed;
    std::function<QString()> Hint;
    std::function<CodeList()> List;
    QString EmptyList;
    std::function<bool(const QString& typed)> Known;
    std::function<QString(const QString& code)> Name; // of a code in the list
    std::function<QString()> Pick;
    bool Calendar = false;
    bool Amount = false; // of money
    bool Count = false;  // whole hours, weeks and the like: digits that name no account

    QString Formed(const QString& typed) const { return Form ? Form(typed) : typed; }
    int Longest() const { return IsInvoice ? 30 : Size; }         // that can be typed
    bool IsWhole() const { return Filter || !Letters.isEmpty(); } // a value, not words
    // Without the characters that it refuses. Those that part the digits before them stay: in a number, as in 7:30, for
    // Problem to find, and in a date, where 11.2.10 without them is 01/12/2010.
    QString Accepted(const QKeyEvent& typed, const QString& before = {}) const;
    // A text from elsewhere, such as the clipboard, as it is typed here; none when it is no such value.
    std::optional<QString> Pasted(const QString& text) const;
    // What is wrong with a text that no value can be made of; empty: nothing.
    QString Problem(const QString& typed) const;
    QString Describe() const { return Hint ? Hint() : QString(); }
    bool Offers() const { return List || Pick || Calendar; }
};

void ListCodes(TypingRules& rules, Codes kind, std::function<CodeContext()> context);

// What fields (Entry) and columns (GridColumn) are told alike; every call gives the field or column back.
template <class Self> class Typing {
public:
    // Keystrokes that are taken; the fields made as Code, Amount, Date … know theirs.
    Self& Keys(KeyFilter filter) {
        return Set([&] { rules.Filter = filter; });
    }
    // One letter of these, made upper case; a new one takes the place of the old.
    Self& Letters(const QString& allowed) {
        return Set([&] {
            rules.Letters = allowed;
            rules.Size = 1;
        });
    }
    Self& Size(int characters) {
        return Set([&] { rules.Size = characters; });
    }
    // An invoice number. Of a longer number the last digits count, one with letters is refused.
    Self& InvoiceNumber() {
        return Set([&] { rules.IsInvoice = true; });
    }
    // What the typed text becomes when the field is left, such as FormatPhone.
    Self& As(std::function<QString(const QString&)> form) {
        return Set([&] { rules.Form = std::move(form); });
    }
    // What the field becomes when it is left blank, such as ProcessingDate.
    Self& IfBlank(std::function<QString()> text) {
        return Set([&] { rules.IfBlank = std::move(text); });
    }
    // Runs when the field is left, after its text was put in form and stored. False, said with a message of
    // its own, keeps the user there. It never runs on the way to Cancel or Exit or to another window.
    Self& Check(std::function<bool()> accepted) {
        return Set([&] { rules.Check = std::move(accepted); });
    }
    // Runs after an accepted Check when the text has changed, by the user or by IfBlank when he leaves it blank, and is
    // told the former one: the text last accepted or shown by the program. What follows from the field is brought
    // here. It does not run for what the program fills in otherwise.
    Self& Corrected(std::function<void(const QString& former)> corrected) {
        return Set([&] { rules.Corrected = std::move(corrected); });
    }
    // Runs when the field or cell takes the focus.
    Self& Entering(std::function<void()> entering) {
        return Set([&] { rules.Entering = std::move(entering); });
    }
    // Runs at each change that the user makes; changes by the program do not count.
    Self& Changed(std::function<void()> changed) {
        return Set([&] { rules.Changed = std::move(changed); });
    }
    // Stands in the main window's status line while the field has the focus.
    Self& Hint(const QString& text) {
        return Set([&] { rules.Hint = [text] { return text; }; });
    }
    Self& Hint(std::function<QString()> text) {
        return Set([&] { rules.Hint = std::move(text); });
    }
    // A list of codes and names that drops down under the field (its arrow, F2, Alt+Down).
    Self& List(std::function<CodeList()> list, const QString& whenEmpty = QStringLiteral("List is empty.")) {
        return Set([&] {
            rules.List = std::move(list);
            rules.EmptyList = whenEmpty;
        });
    }
    // Whether a text is on file that the list leaves out. It stays as it was typed then, where it would be completed.
    Self& Known(std::function<bool(const QString& typed)> isKnown) {
        return Set([&] { rules.Known = std::move(isKnown); });
    }
    // A new code can be typed as well: it stays as it was typed, though others that are on file begin so.
    Self& MayBeNew() {
        return Known([](const QString&) { return true; });
    }
    // A registered list; the context narrows it (Selection.h).
    Self& List(Codes kind, std::function<CodeContext()> context = {},
               const QString& whenEmpty = QStringLiteral("List is empty.")) {
        return Set([&] {
            ListCodes(rules, kind, std::move(context));
            rules.EmptyList = whenEmpty;
        });
    }
    // A window to choose from instead (its "…", F2, double click); an empty answer changes nothing.
    // With a list as well, that only completes and names what is typed.
    Self& Pick(std::function<QString()> pick) {
        return Set([&] { rules.Pick = std::move(pick); });
    }

    const TypingRules& Rules() const { return rules; }

protected:
    TypingRules rules;

private:
    template <class Change> Self& Set(Change change) {
        change();
        Self& self = static_cast<Self&>(*this);
        self.RulesChanged();
        return self;
    }
};

QString ProcessingDate();                        // of the company, as a date field shows it
QDate TypedDate(QString typed);                  // 9/14 and 0914 are the last one before the processing date
QString DateWithYear(const QString& typed);      // for fields that mean the next one, such as the end of a certificate
QString DecimalText(double value, int decimals); // "1,234.500"

// What a key types in a number. The decimal key of the number pad is the point, also on keyboards that have a comma
// there; the ordinary comma parts thousands.
QString TypedInNumber(const QKeyEvent& typed);

// The line in which fields and cells are typed.
class TypingEdit : public QLineEdit {
public:
    explicit TypingEdit(QWidget* parent, const TypingRules* rules = nullptr);
    void Use(const TypingRules* newRules);
    void SetCharacters(int count); // its width
    void FillLine();               // takes the room left beside it, unless it is short
    int Characters() const { return characters; }
    void Paste(const QString& text);     // as one value of the field's kind, or says that it is none
    void Complete();                     // the typed beginning to the first code in the list that begins so
    bool ClickSelects = true;            // all of a value, which is typed whole; until it is typed or clicked
    std::function<void()> Offer;         // opens the list or the window to pick from
    std::function<bool()> BeforeKey;     // false drops the key
    std::function<bool(QKeyEvent*)> Key; // true: the key has been dealt with

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void ShowButton();
    bool IsValue() const; // which is typed anew, not words
    bool SelectsAll() const { return rules && rules->IsWhole() ? ClickSelects : clickedInto; } // a click
    const CodeList& Listed();
    bool GoesOn(const QString& typed, bool isAccepted); // the word
    const TypingRules* rules;
    std::optional<CodeList> codes; // the list, while the focus stays
    QAction* button = nullptr;
    int characters = 0;
    bool fills = false;
    bool clickedInto = false; // the words in it
    bool isPressed = false;   // by a mouse, since it has the focus
    int pressed = -1;         // where a click has begun, until it selects a part
    quint64 clickedAt = 0;    // when the last click was, and where
    double clicked = 0;
    bool isCompleted = false; // by the last letter
    QString word;             // typed where one letter is taken
    struct {
        QString Text;
        int Start = -1, Length = 0;
    } selected; // when the focus went
};

// One height for the rows of grids, lists and drop-downs.
int RowHeight(const QWidget* widget);
void UseRowHeight(QWidget* list); // a list, or a box that drops one down

// The glyph of the small button that offers what the rules have: a list, a calendar or a window.
QIcon OfferIcon(const TypingRules& rules, const QColor& color);

// Drops a list down under a place in a widget; Enter, Tab or a click chooses, Esc leaves it.
void DropDownList(QWidget* widget, const QRect& under, const CodeList& rows, const QString& current,
                  std::function<void(const QString& code)> chosen);
void DropDownCalendar(QWidget* widget, const QRect& under, const QDate& current,
                      std::function<void(const QDate&)> chosen);

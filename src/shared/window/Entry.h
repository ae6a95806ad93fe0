#pragma once

#include "shared/window/Typing.h"
#include <QPointer>

class Window;
class QBoxLayout;
class QLabel;

// What takes the user's input in a window: a field, or a grid.
class InputPart {
public:
    virtual ~InputPart() = default;
    virtual QWidget* Widget() const = 0; // has the focus, or holds what has it
    virtual bool Finish() = 0;           // takes over what was typed; false holds the user there
    virtual void Entered() = 0;          // the focus came
    virtual void FocusHere() = 0;
};

// One field of a form, of any kind, with its label. Forms make them (Form.h).
//
// A field that is bound to a record's field shows its value and writes it back when it is left, so a window
// mostly works with the record. Its texts are those of the record's field: "$1,234.50", "09/15/2010".
class Entry : public Typing<Entry>, public InputPart {
public:
    QString Text() const { return read(); }
    void SetText(const QString& text); // by the program: no change of the user's, no check
    QString OldText() const { return rules.Formed(former); } // last accepted or shown by the program
    bool IsBlank() const { return Text().trimmed().isEmpty(); }
    Money Amount() const { return AtoC(Text()); }
    double Decimal() const { return TextToDouble(Text()); }
    qint64 Number() const { return DigitsToNumber(Text()); }
    QDate Date() const { return ParseDateEntry(Text()); }
    void SetAmount(Money amount) { SetText(amount.ToText()); }
    void SetDate(const QDate& date) { SetText(DateText(date)); }

    // Check boxes and options
    bool IsChecked() const { return Text() == u"Yes"; }
    void SetChecked(bool checked) { SetText(checked ? QStringLiteral("Yes") : QStringLiteral("No")); }
    // Drop-downs of fixed texts and groups of options: -1 for none
    int Index() const;
    void SetIndex(int index);

    // Shows and takes this field's value. The second form converts on the way, as a fraction to "57.00%".
    Entry& Bind(FieldBase& field);
    Entry& Bind(std::function<QString()> get, std::function<void(const QString&)> set);
    // Shows beside the field what the typed code stands for. Without a function its list tells.
    Entry& ShowName(std::function<QString(const QString& code)> name = {});
    // Whether the code was on file when it was typed or shown, and isn't any more.
    bool IsGone() const;
    // Part of the key of an entry window: typed first, it opens the entry (EntryWindow.h).
    Entry& Key();
    bool IsKey() const { return isKey; }
    // Can be typed before the entry is open, as what its key depends on.
    Entry& BeforeKey();
    bool IsBeforeKey() const { return isBeforeKey; }
    bool IsTouched() const { return touched; } // the user has changed it since the program filled it

    // What is not enabled is pale only when it doesn't apply, and where no record is shown.
    Entry& Enable(bool enabled = true, bool applies = true);
    Entry& Show(bool shown = true); // with its label
    Entry& SetLabel(const QString& label);
    Entry& Characters(int width);      // other than its kind or the record's field has it
    void Focus();                      // turns to its page first
    void Clear();                      // shows nothing; the bound field keeps its value
    void Refresh();                    // shows the bound field's value anew
    void Correct(const QString& text); // by the program, with all that follows when the user does it

    // For what a form does not offer
    QWidget* Widget() const override { return editor; }
    bool Finish() override;
    void Entered() override;
    void FocusHere() override { Focus(); }
    void RulesChanged();
    void UseColors(); // anew, as the desktop's theme has changed

private:
    friend class Form;
    Entry(Window* window, QWidget* editor, QLabel* label) : window(window), editor(editor), label(label) {}
    void UserChanged();
    void ShownByProgram();
    void Offer();
    void OfferNow();
    void Choose(const QString& code);
    void ShowNameNow();
    void FillLine();

    Window* window;
    QWidget* editor;
    QLabel* label;
    QLabel* nameLabel = nullptr;
    QBoxLayout* line = nullptr; // on which it stands
    std::function<QString()> read;
    std::function<void(const QString&)> write; // into the editor
    std::function<QString()> get;
    std::function<void(const QString&)> set;
    std::function<QString(const QString&)> name;
    QString named;                 // the last code that had a name
    std::optional<CodeList> known; // its list, as long as the user types
    QStringList items;
    bool isKey = false, isBeforeKey = false;
    bool applies = true;
    bool touched = false;
    bool typed = false; // by the user, since it was last taken over
    QString former;
    bool finishing = false; // its check runs
};

#pragma once

#include "shared/window/Entry.h"
#include "shared/window/Selection.h"
#include <QWidget>

class EntryGrid;
class QAbstractButton;
class QGridLayout;
class QPushButton;
class QTabWidget;
class RangeButton;
class Window;

// Lays fields out under one another, labels aligned. What follows Beside() goes on the same line.
//
//     Entry& City = Body().Text("fldCity", "City", &Vendor.City);
//     Entry& State = Body().Beside().Text("fldState", "St", &Vendor.State);
//
// Fields are made with the name by which tests find them, their label and, where there is one, the record's
// field that they show. Widths follow the kind and the record's field; Size() changes them.
class Form : public QWidget {
public:
    Form(Window* window, QWidget* parent);

    Entry& Text(const char* name, const QString& label, TextField field = {});
    Entry& Code(const char* name, const QString& label, TextField field = {}, int width = 6);
    Entry& Amount(const char* name, const QString& label, AmountField field = {}, int decimals = 2);
    Entry& Percent(const char* name, const QString& label, DecimalField field = {}, double minimum = -999.99,
                   double maximum = 999.99, int decimals = 2);
    Entry& Number(const char* name, const QString& label, NumberField field = {}); // whole
    Entry& Decimal(const char* name, const QString& label, DecimalField field = {}, int decimals = 2);
    Entry& Date(const char* name, const QString& label, DateField field = {}); // with a calendar
    Entry& Password(const char* name, const QString& label);
    Entry& Path(const char* name, const QString& label, TextField field = {}); // a folder
    Entry& Memo(const char* name, const QString& label, TextField field = {}, int lines = 3);
    // A posting account of the General Ledger with its list and its name beside.
    Entry& Account(const char* name, const QString& label, NumberField field = {});
    // One that the company names and of which it sets the kind: 0 text, 1 number, 2 currency.
    Entry& UserDefined(const char* name, const QString& label, int kind, TextField field = {});

    Entry& CheckBox(const char* name, const QString& caption, YesNoField field = {});
    // One option; all options of a form exclude each other.
    Entry& Option(const char* name, const QString& caption);
    // A group of options under one another as one field: Index(), Text().
    Entry& Options(const char* name, const QStringList& captions);
    // A drop-down of fixed texts.
    Entry& Choice(const char* name, const QString& label, const QStringList& items, TextField field = {});

    // Shown only.
    Entry& Display(const char* name, const QString& label, FieldBase* field = nullptr);
    Entry& Total(const char* name, const QString& label, AmountField field = {}); // an amount
    QLabel* Note(const QString& text, const char* name = "");                     // a paragraph
    QLabel* Warning(const char* name); // one that comes and goes; its room stays

    // Chooses codes and ranges of codes for a report (ReportWindow.h). The context narrows the list.
    RangeButton& Range(const char* name, const QString& all, Codes kind,
                       std::function<CodeContext()> context = {});
    RangeButton& Range(const char* name, const QString& all,
                       std::function<QString(const QString& list)> choose);

    // Buttons within the form; those of the window stand below (Window.h).
    QPushButton* Button(const char* name, const QString& caption, std::function<void()> action);

    Form& Beside();
    Form& Frame(const QString& title);               // with a border and a title
    Form& Column();                                  // a part without a border, for fields side by side
    Form& TableColumn(const QString& heading);       // Tab goes line by line through those side by side
    Form& Figures();                                 // a column whose amounts end below one another
    Form& Page(const QString& caption);              // of the tabs in this form; the first call makes them
    EntryGrid& Grid(const char* name, int rows = 8); // takes the room that is left
    void Add(QWidget* widget, const QString& label = {});
    void AddGrowing(QWidget* widget); // takes the room that is left
    void Align();                     // fields and frames under one another; the window does it
    QTabWidget* Tabs() const { return tabs; }
    bool IsOfTable() const { return ofTable; }
    bool EnterPasses = false; // the form's buttons, where the user lets Enter move between fields

private:
    Entry& AddEntry(const char* name, const QString& label, QWidget* editor, FieldBase* field);
    Entry& AddLine(const char* name, const QString& label, FieldBase* field, int characters, bool right);
    Entry& AddLabel(const char* name, const QString& label, FieldBase* field, bool right);
    // A line of fields, or one that takes the whole width.
    QBoxLayout* Line(bool whole, const QString& label = {}, QWidget* buddy = nullptr);
    Form* Inner(QWidget* parent);
    void AddFrame(Form* frame);
    int OwnLabelWidth() const;
    int LabelWidth() const;
    void SetLabelWidth(int width);
    int Indent() const; // of what stands in the frame
    void Grow();        // takes the height that is left

    Window* window;
    QGridLayout* grid;
    QBoxLayout* line = nullptr;
    QTabWidget* tabs = nullptr;
    QLabel* lastLabel = nullptr;
    Form* outer = nullptr;
    QWidget* box = this;        // what takes its room in the outer form
    QList<QList<Form*>> frames; // and columns, line by line
    QList<Form*> pages;
    int rowInOuter = 0;
    bool beside = false;
    bool atRight = false;
    bool ofTable = false;
};

#pragma once

#include "shared/window/Selection.h"
#include "shared/window/Window.h"

class QTreeWidget;

// A list to choose one row from. A click on a heading sorts by it, another one the other way round; typing
// finds the row of that very text in that column, else one that begins so there, else in any other, else the row that
// would follow it.
class PickList : public Window {
public:
    PickList(const QString& caption, const QStringList& headings, const QList<QStringList>& rows);

    // What the user is about to replace: a list begins where typing it would lead. Fields and cells tell it while they
    // open theirs; a pick whose cell shows more than the list's first column tells that part of it.
    inline static QString Replaced;
    std::function<void(const QStringList& row)> Chosen; // Run() gives true then

private:
    void SortBy(int column, bool descending);
    QTreeWidgetItem* RowOf(const QString& sought) const; // null: none
    void Find();
    void Choose();

    QTreeWidget* list = nullptr;
    Entry* find = nullptr;
    QStringList headings;
};

// Finds the texts that begin with what is sought, or have a word that does.
QRegularExpression WordBeginning(const QString& sought);

// Shows it over the window at work: the row chosen, or an empty list. An empty list of rows is said.
QStringList PickRow(const QString& caption, const QStringList& headings, const QList<QStringList>& rows);

// The code chosen from a list of that kind, or an empty text.
QString PickFrom(const CodeList& list, Codes kind, const QString& caption);
// From one of the registered lists
QString PickCode(Codes kind, const CodeContext& context = {});

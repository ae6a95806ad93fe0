#pragma once

#include <QAbstractItemModel>
#include <QKeyEvent>
#include <functional>

// Leads to the row of a list that is typed there, however slowly: the first that begins so, else the first whose words
// do, as "misc pay". In a list of words where none begins with the first letter, three letters of a word in the midst
// do: "month" is "reset every month". A letter that doesn't go on from there begins anew after a pause; at once it is a
// slip or a short form: "matl" is Material, not Labor. Backspace takes back what the last key did.
class TypedSearch {
public:
    // Whether the key is one for the search. It may lead nowhere.
    bool Take(const QKeyEvent& key, const QAbstractItemModel& list, int current,
              const std::function<void(int row)>& goTo);
    void Enter(const QFocusEvent& event); // the list; a look at another window ends no word
    void Restart() { steps.clear(); }

private:
    struct Step {
        QString Typed;
        int Found; // the row to which that has led
    };
    QList<Step> steps; // key by key
    QString recent;    // typed since a pause, and perhaps a word of its own
    quint64 lastPressed = 0;
    qint64 pace = 0; // milliseconds from letter to letter, as far as known
};

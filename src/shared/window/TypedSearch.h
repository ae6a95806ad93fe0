#pragma once

#include <QKeyEvent>
#include <QPersistentModelIndex>
#include <optional>

// The row of a list to which the letters lead that are typed in it, however slowly: the first that begins so, else the
// first whose words do, as "misc pay". Where no row begins with the first letter, a word in the midst counts: "month" is
// "reset every month". A letter that doesn't go on from there begins anew after a pause; at once it is a slip or a short
// form: "matl" is Material, not Labor. Backspace takes back what the last key did.
class TypedSearch {
public:
    // The row after a key, -1 for none as before it; nothing when the key means something else.
    std::optional<int> Row(const QKeyEvent& key, const QAbstractItemModel& list, int current);
    void Enter(const QFocusEvent& event); // the list; a look at another window ends no word
    void Restart() { steps.clear(); }

private:
    struct Step {
        QString Typed;
        QPersistentModelIndex Found; // where that has led
    };
    QList<Step> steps; // key by key
    QString recent;    // typed since the last pause
    quint64 lastPressed = 0;
    qint64 pace = 0; // milliseconds from letter to letter, as far as known
};

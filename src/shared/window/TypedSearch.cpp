#include "shared/window/TypedSearch.h"

#include <QApplication>
#include <QRegularExpression>

static int Matching(const QAbstractItemModel& list, const QString& pattern, int from) {
    for (int column = 0; column < list.columnCount(); ++column) {
        const QModelIndexList found = list.match(list.index(from, column), Qt::DisplayRole, pattern, 1,
                                                 Qt::MatchRegularExpression | Qt::MatchWrap);
        if (!found.isEmpty()) return found.first().row();
    }
    return -1;
}

static int Beginning(const QAbstractItemModel& list, const QString& typed, int from = 0) {
    return Matching(list, u'^' + QRegularExpression::escape(typed), from);
}

static int Find(const QAbstractItemModel& list, const QString& typed, int from = 0) {
    if (const int found = Beginning(list, typed, from); found >= 0) return found;
    const QString text = QRegularExpression::escape(typed);
    if (Beginning(list, typed.left(1)) < 0) return Matching(list, QStringLiteral("\\s") + text, from);
    return Matching(list, u'^' + QString(text).replace(QStringLiteral("\\ "), QStringLiteral("\\S* +")),
                    from);
}

void TypedSearch::Enter(const QFocusEvent& event) {
    if (event.reason() != Qt::ActiveWindowFocusReason) Restart();
}

std::optional<int> TypedSearch::Row(const QKeyEvent& key, const QAbstractItemModel& list, int current) {
    const QString letter = key.text();
    if (steps.isEmpty() || !steps.last().Found.isValid() || steps.last().Found.row() != current) {
        steps = {{QString(), list.index(current, 0)}}; // moved by the mouse or an arrow, or taken away
        recent.clear();
    }
    if (letter == u"\b") {
        if (steps.size() == 1) return {};
        steps.removeLast();
        lastPressed = 0;
        return steps.last().Found.row();
    }
    if (letter.isEmpty() || !letter[0].isPrint() ||
        key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier))
        return {};

    const qint64 moment = QApplication::keyboardInputInterval();
    const qint64 waited = key.timestamp() ? qint64(key.timestamp() - lastPressed) : 1'000'000; // not told
    const bool atOnce = waited < std::max(moment, 2 * pace), isRecent = atOnce || waited < 3 * moment;
    pace = !isRecent ? 0 : pace ? (pace + waited) / 2 : waited;
    lastPressed = key.timestamp();
    if (!isRecent) recent.clear();

    QString typed = steps.last().Typed;
    int found = current;
    if (letter == u" ") { // parts words
        if (typed.isEmpty() || (!atOnce && Find(list, typed + letter) < 0))
            return {}; // opens a list or marks a row
        if (const int next = Beginning(list, typed + letter); next >= 0) found = next;
        if (!typed.endsWith(letter)) typed += letter;
        recent += letter;
        steps.append({typed, list.index(found, 0)});
        return found;
    }
    // What was typed since a pause may be the whole word, and a single letter that has led elsewhere a slip.
    QStringList beginnings{typed};
    if (!recent.isEmpty() && recent.size() < typed.size()) beginnings << recent;
    if (isRecent && typed.size() == 1) beginnings << steps.at(steps.size() - 2).Typed;
    int next = -1;
    QString word;
    for (const QString& beginning : beginnings)
        if (next < 0 && (!beginning.isEmpty() || typed.isEmpty()))
            next = Find(list, word = beginning + letter);
    if (next >= 0) {
        recent += letter;
    } else if (!atOnce || typed.isEmpty() || typed.compare(letter, Qt::CaseInsensitive) == 0) {
        next = Find(list, word = letter, (current + 1) % std::max(list.rowCount(), 1));
        recent = letter;
        pace = 0;
    }
    if (next < 0) {
        QApplication::beep();
    } else {
        typed = word;
        found = next;
    }
    steps.append({typed, list.index(found, 0)});
    return found;
}

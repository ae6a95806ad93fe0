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

static bool IsMidst(const QAbstractItemModel& list, const QString& typed) {
    return list.columnCount() == 1 && Beginning(list, typed.left(1)) < 0;
}

static int Find(const QAbstractItemModel& list, const QString& typed, int from = 0) {
    if (const int found = Beginning(list, typed, from); found >= 0) return found;
    const QString text = QRegularExpression::escape(typed);
    if (IsMidst(list, typed)) return Matching(list, QStringLiteral("\\b") + text, from);
    return Matching(list, u'^' + QString(text).replace(QStringLiteral("\\ "), QStringLiteral("\\S*[ -]+")),
                    from);
}

void TypedSearch::Enter(const QFocusEvent& event) {
    if (event.reason() != Qt::ActiveWindowFocusReason) Restart();
}

bool TypedSearch::Take(const QKeyEvent& key, const QAbstractItemModel& list, int current,
                       const std::function<void(int row)>& goTo) {
    const QString letter = key.text();
    if (steps.isEmpty() || steps.last().Found != current) { // moved by the mouse or an arrow, or taken away
        steps = {{QString(), current}};
        lastPressed = 0;
    }
    if (letter == u"\b") {
        if (steps.size() > 1) steps.removeLast();
        lastPressed = steps.last().Typed.size() < 2 ? 0 : key.timestamp(); // the word goes on
        if (steps.last().Found != current) goTo(steps.last().Found);
        return true;
    }
    if (letter.isEmpty() || !letter[0].isPrint() ||
        key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier))
        return false;

    QString typed = steps.last().Typed;
    const qint64 pause = 3 * QApplication::keyboardInputInterval();
    const qint64 moment = list.columnCount() > 1 ? pause : pause / 3; // codes are read off a paper
    const qint64 waited = key.timestamp() ? qint64(key.timestamp() - lastPressed) : 1'000'000; // not told
    const bool isRecent = waited < std::max(pause, 2 * pace);
    const bool atOnce = waited < std::max(moment, 2 * pace);
    pace = !isRecent ? 0 : pace ? (pace + waited) / 2 : waited;
    lastPressed = key.timestamp();
    if (!isRecent) recent.clear();

    int found = -1;
    if (letter == u" ") { // parts words
        if (typed.isEmpty() || (!atOnce && Find(list, typed + letter) < 0))
            return false; // opens a list or marks a row
        found = Beginning(list, typed + letter);
        if (!typed.endsWith(letter)) typed += letter;
        recent += letter;
    } else {
        // What was typed since a pause may be the whole word, and a single letter that has led elsewhere a slip.
        QStringList beginnings{typed};
        if (!recent.isEmpty() && recent != typed) beginnings << recent;
        if (const QString former = steps.value(steps.size() - 2).Typed;
            isRecent && typed.size() == 1 && !former.isEmpty())
            beginnings << former;
        QString word;
        for (const QString& beginning : beginnings)
            if (found < 0) found = Find(list, word = beginning + letter);
        if (found >= 0) {
            typed = word;
            recent += letter;
        } else if (atOnce && !typed.isEmpty() && typed.compare(letter, Qt::CaseInsensitive) != 0) {
            if (waited > moment) recent = letter; // of somebody who types slowly
        } else {
            found = Find(list, letter, (current + 1) % std::max(list.rowCount(), 1));
            typed = recent = letter;
            pace = 0;
        }
        if (found < 0) QApplication::beep();
        if (typed.size() < 3 && IsMidst(list, typed)) found = -1;
    }
    steps.append({typed, found < 0 ? current : found});
    if (found >= 0) goTo(found);
    return true;
}

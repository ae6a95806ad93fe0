#include "gl/windows/MonthList.h"

#include "gl/GLLibrary.h"
#include "shared/clsControlInfo.h"

namespace {
constexpr int MonthsShown = 23;
}

MonthList::MonthList(const char* name, bool ofRanges) {
    setObjectName(QString::fromLatin1(name));
    setSelectionMode(ofRanges ? ContiguousSelection : SingleSelection);
    Fill();
    setMinimumWidth(sizeHintForColumn(0) + 4 * fontMetrics().averageCharWidth());
    Choose(0, 0);
}

void MonthList::Fill() {
    open = ControlInfo().EarliestGLPostingDate();
    clear();
    for (int back = 0; back < MonthsShown; ++back) addItem(MonthText(open.addMonths(-back)));
}

void MonthList::Refresh() {
    ControlInfo().Read();
    const QDate now = ControlInfo().EarliestGLPostingDate();
    if (now == open) return;
    const int closed = MonthsBetween(open, now);
    const int newest = Newest() + closed, oldest = Oldest() + closed;
    const bool wasChosen = Oldest() >= 0;
    Fill();
    if (wasChosen && newest >= 0 && oldest < MonthsShown) Choose(newest, oldest);
}

int MonthList::Oldest() const {
    int oldest = -1;
    for (const QModelIndex& index : selectedIndexes()) oldest = std::max(oldest, index.row());
    return oldest;
}

int MonthList::Newest() const {
    int newest = Oldest();
    for (const QModelIndex& index : selectedIndexes()) newest = std::min(newest, index.row());
    return newest;
}

void MonthList::Choose(int newest, int oldest) {
    clearSelection();
    setCurrentRow(newest, QItemSelectionModel::NoUpdate);
    for (int row = newest; row <= oldest; ++row) item(row)->setSelected(true);
}

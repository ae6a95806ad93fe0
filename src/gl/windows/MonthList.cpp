#include "gl/windows/MonthList.h"

#include "shared/clsControlInfo.h"

namespace {
constexpr int MonthsShown = 23;
}

MonthList::MonthList(const char* name, bool ofRanges) {
    setObjectName(QString::fromLatin1(name));
    setSelectionMode(ofRanges ? ContiguousSelection : SingleSelection);
    const QDate open = ControlInfo().EarliestGLPostingDate();
    for (int back = 0; back < MonthsShown; ++back) {
        addItem(MonthText(open.addMonths(-back)));
    }
    setMinimumWidth(sizeHintForColumn(0) + 4 * fontMetrics().averageCharWidth());
    Choose(0, 0);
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

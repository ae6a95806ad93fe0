#include "shared/Today.h"

static int daysLater = 0;

QDate Today() {
    return QDate::currentDate().addDays(daysLater);
}

void TurnDay(int later) {
    daysLater = later;
}

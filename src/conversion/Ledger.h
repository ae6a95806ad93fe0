#pragma once

#include <QStringList>

// Whether the company has a ledger of its own: any balance, or any posting that waits. It then keeps that and
// its settings, and older books bring neither.
bool HasLedger();

// Names the totals that begin above their own number, and so come to nothing.
void NameEmptyTotals(QStringList& leftOut);

#pragma once

// Whether the company has a ledger of its own: any balance, or any posting that waits. It then keeps that and
// its settings, and older books bring neither.
bool HasLedger();

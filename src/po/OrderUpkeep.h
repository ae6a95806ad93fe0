#pragma once

#include "po/OrderChoice.h"
#include <QDate>
#include <functional>

class clsPOPending;

// The upkeep of purchase orders. Each process does all or nothing and gives the number of orders that it has
// changed; when there are none, it has said why. The question is asked once their number is known.
using MayChangeOrders = std::function<bool(int orders)>;

// Closes issued orders of which nothing more will come: they become what is invoiced. One on which invoices
// wait for their process is complete with the last of these.
int CancelOpenQuantities(const OrderChoice& choice, const MayChangeOrders& ask = {});

// Removes finished orders by the date of their issue, or pending ones that nobody has invoiced by the date of
// their entry, with all that belongs to them but the row in the number log.
enum class Removal { Issued, Pending };
int RemovePurchaseOrders(const OrderChoice& choice, Removal removal, const QDate& from, const QDate& to,
                         const MayChangeOrders& ask = {});

// Brings the number log, the totals of all orders and what they have committed in line with the orders and
// their lines, and deletes orders without lines.
bool RebuildNumberLog();

// The current totals of the order: made anew from its lines when they are missing or do not add up to them.
// Part of a transaction.
void RestoreTotals(clsPOPending& order);

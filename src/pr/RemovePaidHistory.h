#pragma once

#include <QDate>

// Removes the payroll checks of runs that were posted on or before the date, and the runs that are left without
// any; gives the number of these runs, -1 when it failed and nothing was removed. Checks that have not been
// printed and confirmed stay, and those with a deduction whose cutoff never starts anew or an item for one period
// that isn't over. So do each employee's last ten, by which his next pay period is proposed. When the company
// reconciles its bank statements, checks that the bank has not cleared stay too.
int RemovePaidHistory(const QDate& until);

#pragma once

#include "shared/values/Money.h"
#include <QString>
#include <functional>

// Retainage is what an invoice holds back until the work is accepted. It is released, and becomes payable, or
// the vendor loses it.
enum class Retainage { Release, Confiscate };

// Settles what processed invoices of these vendors still hold back for these jobs; empty lists take all. A
// release waits for the invoice process as a change of the invoice, and posts then. A confiscation leaves the
// net amount as it is, so nothing is posted. Gives the number of changes that wait for the process, -1 when
// nothing was changed: the run failed, or the question was answered so, which is told what the vendors get or lose. When
// nothing is held back the user is told that in place of the question. He is also told which invoices a release can't
// reach.
int ProcessRetainage(Retainage action, const QString& vendors = {}, const QString& jobs = {},
                     const std::function<bool(Money settled)>& ask = {});

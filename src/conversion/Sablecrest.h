#pragma once

#include "conversion/SablecrestFiles.h"

// Brings the books of the older product over, module by module. False when it was stopped or a module was
// undone; the modules before that stay.
bool ConvertSablecrest(const SablecrestFiles& files);

// The modules, in this order. Each says which of its files is missing and then converts nothing. False when
// what it had written was undone.
bool ConvertSablecrestLedger(const SablecrestFiles& files);
bool ConvertSablecrestJobs(const SablecrestFiles& files);
bool ConvertSablecrestPayables(const SablecrestFiles& files);
bool ConvertSablecrestReceivables(const SablecrestFiles& files);
bool ConvertSablecrestPayroll(const SablecrestFiles& files);

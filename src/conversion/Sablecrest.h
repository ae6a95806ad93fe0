#pragma once

#include "conversion/Conversion.h"
#include "conversion/SablecrestFiles.h"

// Whether a first conversion still lacks the income account of invoices. No file tells it, and without it the receivables
// couldn't come over together with all else.
bool LacksIncomeAccount(const SablecrestFiles& files);

// Brings the books of the older product over, module by module, and tells the outcome. False when nothing was
// converted, it was stopped or a module was undone; the modules before that stay. What it lacks is asked for before.
bool ConvertSablecrest(const SablecrestFiles& files);

// The modules, in this order. Each says which of its files is missing and then converts nothing. False when
// what it had written was undone.
bool ConvertSablecrestLedger(const SablecrestFiles& files, ConversionRun& run);
bool ConvertSablecrestJobs(const SablecrestFiles& files, ConversionRun& run);
bool ConvertSablecrestPayables(const SablecrestFiles& files, ConversionRun& run);
bool ConvertSablecrestReceivables(const SablecrestFiles& files, ConversionRun& run);
bool ConvertSablecrestPayroll(const SablecrestFiles& files, ConversionRun& run);

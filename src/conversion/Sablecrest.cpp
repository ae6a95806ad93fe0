#include "conversion/Sablecrest.h"

#include "shared/data/Database.h"

bool ConvertSablecrest(const SablecrestFiles& files) {
    bool isWhole = true;
    for (const auto convert : {ConvertSablecrestLedger, ConvertSablecrestJobs, ConvertSablecrestPayables,
                               ConvertSablecrestReceivables, ConvertSablecrestPayroll})
        try {
            isWhole = convert(files) && isWhole;
        } catch (const Abandoned&) {
            return false;
        }
    return isWhole;
}

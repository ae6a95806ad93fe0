#pragma once

// Adds a catalog and two time and material invoices to the demonstration company; one of them waits.
void DemonstrateTM();

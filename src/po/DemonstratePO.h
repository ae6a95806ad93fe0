#pragma once

// Purchasing of the demonstration company: a catalog with vendors' prices, and orders for its jobs at every
// stage from entry to a revision that waits for its issue.
void DemonstratePO();

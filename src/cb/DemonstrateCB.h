#pragma once

// Adds a contract to the demonstration company: its first payment request is processed, the second waits.
void DemonstrateCB();

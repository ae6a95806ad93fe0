#pragma once

// Payroll of the demonstration company.
void DemonstratePR();

#pragma once

class clsAPInvoice;

// Writes to job cost what a check pays on the invoice's lines, as their payments in memory tell. A cost that
// is missing there is made anew when it is paid, or any for allCosts. Gives the number of job cost payments.
int WriteJobPayments(clsAPInvoice& invoice, int check, bool allCosts = false);

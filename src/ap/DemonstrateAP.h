#pragma once

// Accounts Payable of the demonstration company: what its vendors have been paid for the jobs, and this month's
// invoices, of which some wait for the process.
void DemonstrateAP();

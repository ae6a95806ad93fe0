#pragma once

// Gives the demonstration company customers, what they were billed and paid this year, and this month's
// invoices, of which some wait to be processed. It comes after the jobs.
void DemonstrateAR();

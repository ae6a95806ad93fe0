#pragma once

class clsPREmployee;
class clsPRTimeCardHeader;

// Prints a payroll check with its two stubs on the firm's forms, where the setting of payables' checks places
// it. False when the card has no check number or the sheet did not go out.
bool PrintPayrollCheck(const clsPREmployee& employee, const clsPRTimeCardHeader& card);

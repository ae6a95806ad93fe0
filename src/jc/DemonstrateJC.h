#pragma once

// Gives the demonstration company its vendors and five jobs, from a house that is nearly done to a clinic
// that has just begun. Their costs up to August 2010 were posted by payables and payroll and have been paid;
// September's are left to the modules that post them.
void DemonstrateJC();

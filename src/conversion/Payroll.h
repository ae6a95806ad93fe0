#pragma once

class clsPREmployee;

// What an employee puts by for retirement becomes a pay item of his own, as payroll knows no others.
void WriteRetirementPlan(const clsPREmployee& employee);

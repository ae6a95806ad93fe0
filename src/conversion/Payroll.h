#pragma once

#include <QStringList>

class clsPREmployee;

// What an employee puts by for retirement becomes a pay item of his own, as payroll knows no others.
void WriteRetirementPlan(const clsPREmployee& employee);

// Payroll would pass him over without a word.
void NameUnknownPayType(const clsPREmployee& employee, QStringList& leftOut);

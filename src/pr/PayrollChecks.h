#pragma once

#include "pr/clsPRDistribution.h"
#include "shared/values/Money.h"
#include <QDate>
#include <QList>

class clsPRHistory;

// From a calculated payroll to its checks: they are numbered and printed, looked at, and then confirmed,
// which posts them, or cancelled. Until then a crash or a jammed printer loses no number: the run stays the
// last unprocessed one, and its numbered cards are neither calculated again nor printed twice.

// Whether a check has the number, in payables too unless payroll numbers its own. Voided ones keep theirs.
bool CheckNumberUsed(int number);
// Why a new check can't have the number; empty when it can.
QString CheckNumberProblem(int number);
// The number of the run's next check: after those it has printed, else the company's next one.
int NextPayrollCheck(const clsPRHistory& run);
int FreePayrollCheck(int from); // the first number from there on; payables may have drawn on the same ones

struct PayrollCheck {
    QString Employee, Name;
    int Process, Number; // 0: to be printed
    QDate Date;
    Money NetPay;
};
QList<PayrollCheck> ChecksOfPayroll(const clsPRHistory& run); // of all whom it pays, in their order
// The names of those for whom the payroll was calculated and who get no check now, since their cards went back.
QStringList LostChecks(const clsPRHistory& run);
// Whose check would be another one if the payroll were calculated now: "Ann Miller: $947.46 instead of $897.46", the
// present amount first.
QStringList ChangedChecks(const clsPRHistory& run);
// Whether the last run, unless it is that one, is calculated and awaits its checks: then no other may begin.
bool OtherPayrollAwaitsChecks(int process);
// False once another user has confirmed the run, or while another one awaits its checks.
bool MayChangePayroll(const clsPRHistory& run);

// Prints the checks that have no number yet, and counts the next one up. Stops, with the reason, at a used
// number and when one does not print.
void PrintPayrollChecks(const clsPRHistory& run, int& nextCheck);
// The run's checks from that number on are to be printed again. False, with the reason, when they still count.
bool TakeBackPayrollChecks(const clsPRHistory& run, int firstFailed);

// Ends the run: posts its checks (unless it is one by hand that is kept in payroll only) and stores the next
// check number. False, with the reason, when nothing was done.
bool ConfirmPayrollChecks(clsPRHistory& run, int nextCheck, bool post = true);
// The checks of a payroll wait for the printer again; a check written by hand is removed, run and all. False, with the
// reason, when they still count.
bool CancelPayrollChecks(clsPRHistory& run);

// The latest check of each employee, unless it is still to be confirmed; no other can be voided.
QList<PayrollCheck> ChecksToVoid();
// Reverses what they have posted, on the posting date, and leaves empty cards with their numbers. Asks about
// cards that were calculated since, and names the pay items that a new calculation leaves out. False when nothing
// was done: the reason was told, or the user has kept all of them.
// The last arguments take what it took from the jobs, and the checks without those that he kept.
bool VoidPayrollChecks(const QList<PayrollCheck>& checks, const QDate& postingDate,
                       QList<clsPRDistribution::VoidedCost>* costs = nullptr,
                       QList<PayrollCheck>* voided = nullptr);

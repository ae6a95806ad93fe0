#pragma once

class QDate;
class QLabel;

// Tells beside a date that the user types when its General Ledger postings are processed; in red when that
// is not at once.
void ShowPostingNotice(QLabel* notice, const QDate& date);

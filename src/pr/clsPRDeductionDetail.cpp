/*
 * Holds what a pay item came to on a card, divided once by slots and once by accounts and costs.
 * Begin starts the row from the card and the item, Post then gathers the postings in memory, and
 * Store writes the row and its postings together. ClearPayroll removes the rows of a run directly
 * in the database.
 */
#include "pr/clsPRDeductionDetail.h"

#include "pr/clsPRDeduction.h"
#include "pr/clsPRTimeCardHeader.h"

void clsPRDeductionPosting::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Employee", "Process", "Deduction", "State", "Debit account", "Credit account", "Job",
                       "Category", "Class"});
    layout.BelongsTo("PR Deduction detail", {"Employee", "Process", "Deduction", "State"});
}

void clsPRDeductionDetail::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Employee", "Process", "Deduction", "State"});
    layout.Index("By deduction", {"Deduction", "State", "Employee", "Process"});
    layout.BelongsTo("PR Time card header", {"Employee", "Process"});
}

void clsPRDeductionDetail::Begin(const clsPRTimeCardHeader& card, const clsPRDeduction& item) {
    AddNew();
    Employee = card.Employee;
    Process = card.Process;
    Deduction = item.Deduction;
    State = item.State();
    Func = item.Func;
    // Both start alike; a later correction of the told wages can then change one and leave what
    // the check was calculated with.
    Taxable = WagesTaxable = item.Taxable();
    AddTax = item.AddTax;
}

Money clsPRDeductionDetail::TotalAmount() const {
    Money total;
    for (int slot = 0; slot < Slots; ++slot) total += Amount[slot]();
    return total;
}

QString clsPRDeductionDetail::TotalAmountInSQL() {
    QStringList slots;
    for (const QByteArray& name : NumberedNames("Amount", Slots))
        slots << QStringLiteral(R"(d."%1")").arg(QLatin1String(name));
    return slots.join(QStringLiteral(" + "));
}

void clsPRDeductionDetail::Post(int debitAccount, int creditAccount, Money amount, const QString& job,
                                const QString& category, const QString& costClass) {
    // The arguments pass through a posting's fields first, so that both sides of the comparison
    // have the form the fields give them. 100.00 and then 50.00 for the same accounts and costs
    // leave one posting of 150.00, which also keeps the primary key unique.
    clsPRDeductionPosting wanted(DataFile());
    wanted.DebitAccount = debitAccount;
    wanted.CreditAccount = creditAccount;
    wanted.Job = job;
    wanted.Category = category;
    wanted.Class = costClass;
    for (clsPRDeductionPosting& posting : Postings())
        if (posting.DebitAccount() == debitAccount && posting.CreditAccount() == creditAccount &&
            posting.Job() == wanted.Job() && posting.Category() == wanted.Category() &&
            posting.Class() == wanted.Class()) {
            posting.Amount = posting.Amount() + amount;
            return;
        }
    wanted.Amount = amount;
    Postings.Add().Assign(wanted);
}

void clsPRDeductionDetail::Store(Bookmark at) {
    Transaction transaction(DataFile());
    Write(at);
    // Postings that are not in use are left as they are in the table.
    if (Postings.InUse()) Postings.Save();
    transaction.Commit();
}

void clsPRDeductionDetail::ClearPayroll(int process) {
    if (!Init()) return;
    // The employees are found through their cards, so the cards of the run must still be on file
    // when this is called.
    DataFile().Execute(
        QStringLiteral(R"(DELETE FROM %1 WHERE Process = ?1 AND Employee IN (SELECT Employee )"
                       R"(FROM %2 WHERE Process = ?1 AND "Check" = 0))")
            .arg(TableName(), TableName("PR Time card header")),
        {process});
}

#pragma once

#include "ar/clsARCustomer.h"
#include "shared/window/EntryWindow.h"
#include "shared/window/FormParts.h"

class frmARNote;

// What the windows of invoices and of recurring invoices have alike.
class InvoiceWindow : public EntryWindow {
protected:
    explicit InvoiceWindow(const QString& caption);
    ~InvoiceWindow() override;

    void TakeAccounts(const QList<Entry*>& accounts); // that postings can be made to
    // A corrected job brings rate and account of its sales tax, unless others were typed.
    void SetUpJob(Entry& job, const RateAndAmount& tax, Entry& account,
                  std::function<int(const QString& job)> accountOf);
    static double SalesTaxOf(const QString& job);
    virtual bool FollowsJob() const { return true; }
    virtual void TakeTax(double rate) = 0;
    // Below the lines stands their total, with a note that is red while it is neither of these, and tells the
    // difference. The sum is that of the stored lines.
    void TakeLines(EntryGrid& lines, const GridColumn& description, const GridColumn& quantity,
                   const GridColumn& per, GridColumn& total, const Entry& amount, const Entry& net,
                   std::function<Money()> sum);
    void ShowLinesTotal(Money total);
    void CheckLinesTotal();                                        // when one of the amounts has changed
    void AddNotesButton(const QString& caption, EntryGrid& lines); // into which the notes are copied
    void CloseNotes();

    clsARCustomer Owing;
    QPushButton* btnNotes = nullptr;

private:
    QPointer<frmARNote> notes;
    QLabel* linesRule = nullptr;
    Entry* linesTotal = nullptr;
    const Entry *amount = nullptr, *net = nullptr;
};

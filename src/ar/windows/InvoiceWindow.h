#pragma once

#include "ar/clsARCustomer.h"
#include "shared/window/EntryWindow.h"

class frmARNote;

// What the windows of invoices and of recurring invoices have alike.
class InvoiceWindow : public EntryWindow {
protected:
    explicit InvoiceWindow(const QString& caption);
    ~InvoiceWindow() override;

    void TakeAccounts(const QList<Entry*>& accounts); // that postings can be made to
    void SetUpJob(Entry& job);
    void ProposeTaxOf(const Entry& job); // also for a job that the customer brings
    virtual void ProposeTax(double rate) = 0;
    void TakeLines(EntryGrid& lines, const GridColumn& description, const GridColumn& quantity,
                   const GridColumn& per, GridColumn& total);
    void AddNotesButton(const QString& caption, EntryGrid& lines); // into which the notes are copied
    void CloseNotes();

    clsARCustomer Owing;
    QPushButton* btnNotes = nullptr;

private:
    QPointer<frmARNote> notes;
};

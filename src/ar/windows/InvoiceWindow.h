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
    // False, said, when the job is not on file. One that was not there before proposes its sales tax rate.
    bool CheckJob(Entry& typed, const std::function<void(double rate)>& propose);
    void TakeLines(EntryGrid& lines, const GridColumn& description, const GridColumn& quantity,
                   const GridColumn& per, GridColumn& total);
    static constexpr char LinesRule[] = "The lines should add up to 'Amount', or to 'Net Amount' if you "
                                        "print invoices without subtotal.";
    void AddNotesButton(const QString& caption, EntryGrid& lines); // into which the notes are copied
    void CloseNotes();

    clsARCustomer Owing;
    QString TaxedJob; // the last one that could propose its rate
    QPushButton* btnNotes = nullptr;

private:
    QPointer<frmARNote> notes;
};

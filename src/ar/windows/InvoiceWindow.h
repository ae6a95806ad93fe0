#pragma once

#include "ar/clsARCustomer.h"
#include "shared/window/EntryWindow.h"

class clsJCJob;
class frmARNote;

// What the windows of invoices and of recurring invoices have alike.
class InvoiceWindow : public EntryWindow {
protected:
    explicit InvoiceWindow(const QString& caption);
    ~InvoiceWindow() override;

    void TakeAccounts(const QList<Entry*>& accounts); // that postings can be made to
    bool ReadJob(Entry& typed, clsJCJob& job);        // false, said, when it is not on file
    void TakeLines(EntryGrid& lines, const GridColumn& description, const GridColumn& quantity,
                   const GridColumn& per, GridColumn& total);
    void AddNotesButton(const QString& caption, EntryGrid& lines); // into which the notes are copied
    void CloseNotes();

    clsARCustomer Owing;
    QPushButton* btnNotes = nullptr;

private:
    QPointer<frmARNote> notes;
};

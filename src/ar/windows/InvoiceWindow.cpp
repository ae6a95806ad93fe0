#include "ar/windows/InvoiceWindow.h"

#include "ar/windows/frmARNote.h"
#include "gl/clsGLAccount.h"
#include "jc/clsJCJob.h"
#include <QPushButton>

InvoiceWindow::InvoiceWindow(const QString& caption) : EntryWindow(caption) {
    CancelTitle = QStringLiteral("Cancel");
}

InvoiceWindow::~InvoiceWindow() {
    CloseNotes();
}

void InvoiceWindow::TakeAccounts(const QList<Entry*>& accounts) {
    for (Entry* account : accounts)
        account->List(Codes::Accounts, {}, QStringLiteral("GL Account list is empty."))
            .Check([this, account] {
                if (account->Number() == 0 || clsGLAccount().IsGLPostingAccount(account->Text())) return true;
                Message(
                    account->Text() +
                    QStringLiteral(" is not a valid GL Posting account. Please enter another or select one "
                                   "from the list."));
                account->SetText({});
                return false;
            });
}

bool InvoiceWindow::CheckJob(Entry& typed, const std::function<void(double rate)>& propose) {
    clsJCJob job;
    if (!typed.IsBlank() && !job.Read("=", typed.Text())) {
        Message(
            QStringLiteral("This job is not on the file. Please go to Add/Edit Job Information to add it."));
        typed.SetText({});
        return false;
    }
    const QString former = std::exchange(TaxedJob, typed.Text());
    if (TaxedJob != former && job.SalesTaxRate() != 0) propose(job.SalesTaxRate());
    return true;
}

void InvoiceWindow::TakeLines(EntryGrid& lines, const GridColumn& description, const GridColumn& quantity,
                              const GridColumn& per, GridColumn& total) {
    total.Shows([&per, &quantity] { return per.Amount().Times(quantity.Decimal()).ToText(); });
    lines.CheckRow = [&description, &quantity, &per] {
        return description.IsBlank() && quantity.Decimal() == 0 && per.Amount().IsZero() ? EntryGrid::Drop
                                                                                         : EntryGrid::Store;
    };
}

void InvoiceWindow::AddNotesButton(const QString& caption, EntryGrid& lines) {
    btnNotes = Button("btnNotes", caption, [this, &lines] {
        CloseNotes();
        notes = new frmARNote(Owing);
        notes->ShowAbove(lines);
    });
}

void InvoiceWindow::CloseNotes() {
    delete notes;
}

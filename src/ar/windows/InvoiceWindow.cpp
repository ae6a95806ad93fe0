#include "ar/windows/InvoiceWindow.h"

#include "ar/windows/frmARNote.h"
#include "gl/windows/PostingCheck.h"
#include "jc/clsJCJob.h"
#include "shared/window/Colors.h"
#include <QLabel>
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
            .Check(PostingCheck(*this, *account,
                                "%1 is not a valid GL Posting account. Please enter another or select one "
                                "from the list."));
}

void InvoiceWindow::SetUpJob(Entry& job, const RateAndAmount& tax, Entry& account,
                             std::function<int(const QString& job)> accountOf) {
    job.List(Codes::Jobs, {}, QStringLiteral("Job list is empty."))
        .ShowName()
        .Check([this, &job] {
            if (job.IsBlank() || clsJCJob().Read("=", job.Text())) return true;
            Message(QStringLiteral(
                "This job is not on the file. Please go to Add/Edit Job Information to add it."));
            job.SetText({});
            return false;
        })
        .Corrected([this, &job, &tax, &account, accountOf = std::move(accountOf)](const QString& former) {
            if (!FollowsJob()) return;
            const double rate = tax.Rate.Decimal();
            const bool isTyped =
                rate == 0 ? !tax.Amount.Amount().IsZero() : FNR(rate - SalesTaxOf(former), 4) != 0;
            if (!isTyped) TakeTax(SalesTaxOf(job.Text()));
            if (account.Number() == accountOf(former))
                account.SetText(QString::number(accountOf(job.Text())));
        });
}

double InvoiceWindow::SalesTaxOf(const QString& number) {
    clsJCJob job;
    job.Read("=", number);
    return job.SalesTaxRate();
}

void InvoiceWindow::TakeLines(EntryGrid& lines, const GridColumn& description, const GridColumn& quantity,
                              const GridColumn& per, GridColumn& total, std::function<Money()> sum,
                              const QList<const Entry*>& amounts) {
    const auto amount = [&per, &quantity] { return per.Amount().Times(quantity.Decimal()); };
    total.Shows([amount] { return amount().ToText(); });
    lines.EmptyRowEnds = true; // most invoices have none
    lines.CellsChanged = [this, &lines, amount, sum = std::move(sum)] {
        ShowLinesTotal(sum() + lines.Unstored(amount));
    };
    lines.CheckRow = [&description, &quantity, &per] {
        return description.IsBlank() && quantity.Decimal() == 0 && per.Amount().IsZero() ? EntryGrid::Drop
                                                                                         : EntryGrid::Store;
    };
    linesRule =
        Body().Note(QStringLiteral("The lines should add up to 'Amount', or to 'Net Amount' if you print "
                                   "invoices without subtotal."),
                    "txtLinesRule");
    linesTotal = &Body().Beside().Total("txtLinesTotal", QStringLiteral("Total"));
    mayBe = amounts;
}

void InvoiceWindow::ShowLinesTotal(Money total) {
    linesTotal->SetAmount(total);
    CheckLinesTotal();
}

// A price that was raised in a line only is never billed.
void InvoiceWindow::CheckLinesTotal() {
    const Money total = linesTotal->Amount();
    const bool fits = total.IsZero() || std::ranges::any_of(mayBe, [total](const Entry* amount) {
                          return amount->Amount() == total;
                      });
    QPalette colors;
    if (!fits) colors.setColor(QPalette::WindowText, AlarmColor(palette()));
    linesRule->setPalette(colors);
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

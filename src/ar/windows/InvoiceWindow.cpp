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
                              const GridColumn& per, GridColumn& total, const Entry& newAmount,
                              const Entry& newNet, std::function<Money()> sum) {
    const auto ofLine = [&per, &quantity] { return per.Amount().Times(quantity.Decimal()); };
    total.Shows([ofLine] { return ofLine().ToText(); });
    lines.EmptyRowEnds = true; // most invoices have none
    lines.CellsChanged = [this, &lines, ofLine, sum = std::move(sum)] {
        ShowLinesTotal(sum() + lines.Unstored(ofLine));
    };
    lines.CheckRow = [&description, &quantity, &per] {
        return description.IsBlank() && quantity.Decimal() == 0 && per.Amount().IsZero() ? EntryGrid::Drop
                                                                                         : EntryGrid::Store;
    };
    linesRule = Body().Note({}, "txtLinesRule");
    linesTotal = &Body().Beside().Total("txtLinesTotal", QStringLiteral("Total"));
    amount = &newAmount;
    net = &newNet;
    CheckLinesTotal();
}

void InvoiceWindow::ShowLinesTotal(Money total) {
    linesTotal->SetAmount(total);
    CheckLinesTotal();
}

// A price that was raised in a line only is never billed.
void InvoiceWindow::CheckLinesTotal() {
    const Money total = linesTotal->Amount(), overAmount = total - amount->Amount(),
                overNet = total - net->Amount();
    const auto than = [](Money over, const char* what) {
        return QStringLiteral("%1 %2 than '%3'")
            .arg(over.Abs().ToText(), over > Money() ? QStringLiteral("more") : QStringLiteral("less"),
                 QLatin1String(what));
    };
    QPalette colors;
    if (total.IsZero() || overAmount.IsZero() || overNet.IsZero()) {
        linesRule->setText(QStringLiteral("The lines should add up to 'Amount', or to 'Net Amount' if you "
                                          "print invoices without subtotal."));
    } else {
        QString text = QStringLiteral("The lines are ") + than(overAmount, "Amount");
        if (overNet != overAmount) text += QStringLiteral(" and ") + than(overNet, "Net Amount");
        linesRule->setText(text + u'.');
        colors.setColor(QPalette::WindowText, AlarmColor(palette()));
    }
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

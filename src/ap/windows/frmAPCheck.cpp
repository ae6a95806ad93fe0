#include "ap/windows/frmAPCheck.h"

#include "ap/APInvoiceRun.h"
#include "ap/APLibrary.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "ap/windows/PayeeNames.h"
#include "ap/windows/frmAPCheckFilter.h"
#include "ap/windows/frmAPPrintChecks.h"
#include "ap/windows/frmAPVendorYearEnd.h"
#include "gl/GLBatch.h"
#include "gl/GLReports.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>
#include <QTreeWidget>
#include <map>

namespace {

enum Columns { Vendor, Invoice, Amount, Action, Description, PO, VendorRef, Job, ColumnCount };

const struct {
    const char* Name;
    QColor Color;
} Looks[] = { // of the actions
    {"None", Qt::white},
    {"Pay", {224, 255, 224}},
    {"Hold", {255, 255, 224}},
    {"Delete", {255, 224, 224}}};

APCheckRun::Actions ActionOf(const QTreeWidgetItem* row) {
    return APCheckRun::Actions(row->data(Action, Qt::UserRole).toInt());
}

} // namespace

frmAPCheck::frmAPCheck() : Window(QStringLiteral("Process Checks")), list(new QTreeWidget(&Body())) {
    Numbers.setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred); // the names need the room
    const clsControlInfo& information = ControlInfo();
    const QDate open = information.EarliestGLPostingDate();
    Warning->setText(QStringLiteral("General Ledger postings created during this process will not be posted "
                                    "immediately. The open month is %1/%2.")
                         .arg(open.month())
                         .arg(open.year()));
    Accounts.Cash.SetLabel(QStringLiteral("&Cash"));
    Accounts.Payables.SetLabel(QStringLiteral("&Accounts Payable"));
    Accounts.Discounts.SetLabel(QStringLiteral("&Discounts Earned"));
    Date.SetDate(std::max(information.SysDate(), open));
    Date.Changed([this] { ShowWarning(); }).Check([this] {
        ShowWarning();
        ShowAmounts();
        return true;
    });
    NextCheck.SetText(QString::number(information.NextCheckNumber()));
    NextCheck.Check([this] { return CheckNumberLeft(); });

    QPushButton* btnFilter =
        Numbers.Button("btnFilter", QStringLiteral("&Filter by vendors, jobs, dates"), [this] {
            if (frmAPCheckFilter(filter).Run()) ListAnew();
        });
    setTabOrder(btnFilter, list);
    Body().Note(
        QStringLiteral("Double-click an invoice, or press the space bar on it, to pay, hold or delete it."));
    list->setObjectName(QStringLiteral("lstInvoices"));
    list->setHeaderLabels({QStringLiteral("Vendor"), QStringLiteral("Invoice"), QStringLiteral("Amount"),
                           QStringLiteral("Action"), QStringLiteral("Description"), QStringLiteral("PO"),
                           QStringLiteral("Vendor Ref"), QStringLiteral("Job")});
    list->headerItem()->setTextAlignment(Amount, Qt::AlignRight | Qt::AlignVCenter);
    list->setSelectionMode(QAbstractItemView::NoSelection); // its color would hide that of the action
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->viewport()->setAttribute(Qt::WA_Hover, false);
    list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    list->header()->setStretchLastSection(false);
    list->header()->setSectionResizeMode(Description, QHeaderView::Stretch);
    list->setMinimumSize(fontMetrics().averageCharWidth() * 115, fontMetrics().height() * 18);
    list->setToolTip(QStringLiteral("Click on an action, or double-click the invoice, to change it"));
    Body().AddGrowing(list);
    waiting = Body().Note({}, "txtWaiting");
    connect(list, &QTreeWidget::itemClicked, this, [this](QTreeWidgetItem* row, int column) {
        if (column == Action) NextAction(row);
    });
    connect(list, &QTreeWidget::itemDoubleClicked, this, [this](QTreeWidgetItem* row, int column) {
        if (column != Action) NextAction(row); // there its first click has counted
    });
    connect(new QShortcut(Qt::Key_Space, list, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
            this, [this] { NextAction(list->currentItem()); });

    requirement = &Body().Total("txtRequirement", {});
    btnPayAll = Body().Beside().Button("btnPayAll", QStringLiteral("Pay A&ll"), [this] { PayAll(); });
    for (auto moved : {&QHeaderView::sectionResized, &QHeaderView::sectionMoved})
        connect(list->header(), moved, this, [this] { PlacePayAll(); });

    btnOK = Button("btnOK", QStringLiteral("OK"), [this] {
        if (Validate()) Process();
    });
    SetDefault(btnOK);
    btnCancel = ExitButton("btnCancel", QStringLiteral("Cancel"));
    ShowWarning();
    LoadInvoices();
}

// The invoices

void frmAPCheck::LoadInvoices() {
    invoices = filter.Invoices();
    waiting->setText(filter.Waiting());
    waiting->setHidden(waiting->text().isEmpty());
    list->clear();
    QList<QTreeWidgetItem*> rows;
    for (const APUnpaidInvoice& invoice : std::as_const(invoices)) {
        auto* row = new QTreeWidgetItem({invoice.Vendor.trimmed(), invoice.Invoice.trimmed(), QString(),
                                         QString(), invoice.Description, invoice.PO.trimmed(),
                                         invoice.VendorReference, invoice.Job.trimmed()});
        row->setTextAlignment(Amount, Qt::AlignRight | Qt::AlignVCenter);
        SetAction(row, invoice.Hold ? APCheckRun::Hold : APCheckRun::None);
        rows.append(row);
    }
    list->addTopLevelItems(rows);
    list->setCurrentItem(list->topLevelItem(0));
    ShowAmounts();
}

// Marks stay on the invoices that are listed again as they were.
void frmAPCheck::ListAnew() {
    struct Mark {
        APCheckRun::Actions Action;
        QList<Values> Stored;
    };
    std::map<std::pair<QString, QString>, Mark> marks;
    for (int row = 0; row < invoices.size(); ++row)
        if (IsChanged(row))
            marks[{invoices[row].Vendor, invoices[row].Invoice}] = {ActionOf(list->topLevelItem(row)),
                                                                    invoices[row].Stored};
    LoadInvoices();
    ChangeRows([&] {
        for (int row = 0; row < invoices.size(); ++row) {
            QTreeWidgetItem* item = list->topLevelItem(row);
            const auto mark = marks.find({invoices[row].Vendor, invoices[row].Invoice});
            if (mark == marks.end() || item->isHidden()) continue;
            if (mark->second.Stored == invoices[row].Stored) SetAction(item, mark->second.Action);
            if (mark->second.Action == ActionOf(item)) marks.erase(mark);
        }
    });
    ShowRequirement();
    if (marks.empty()) return;
    QStringList lost;
    for (const auto& [invoice, mark] : marks)
        lost << QStringLiteral("%1, invoice %2 (%3)")
                    .arg(invoice.first.trimmed(), invoice.second.trimmed(),
                         QLatin1String(Looks[mark.Action].Name));
    Message(
        FirstLines(QStringLiteral("These invoices are no longer marked, because the filter leaves them "
                                  "out or they have changed:"),
                   lost) +
        QStringLiteral("\n\nTo have them in this run, set the filter so that it shows them too, and mark "
                       "them again.  One that was changed and isn't listed waits for \"Invoices and "
                       "Credit Memos\" to be processed: finish this run first, and pay it in the next one."));
}

// The amounts follow the processing date: a discount may have expired, and then be all that is left to pay.
void frmAPCheck::ShowAmounts() {
    ChangeRows([this] {
        for (int row = 0; row < invoices.size(); ++row) {
            QTreeWidgetItem* item = list->topLevelItem(row);
            item->setText(Amount, AmountOf(row).ToText());
            const bool isHidden = !invoices[row].Hold && !invoices[row].PayableOn(Date.Date());
            if (item->isHidden() != isHidden) item->setHidden(isHidden);
        }
    });
    ShowRequirement();
}

// The list is told once: it measures its columns each time.
void frmAPCheck::ChangeRows(const std::function<void()>& change) {
    QAbstractItemModel* model = list->model();
    {
        const QSignalBlocker quiet(model);
        change();
    }
    if (!invoices.isEmpty())
        Q_EMIT model->dataChanged(model->index(0, 0), model->index(model->rowCount() - 1, ColumnCount - 1));
}

void frmAPCheck::ShowRequirement() {
    Money total;
    for (int row : Marked(APCheckRun::Pay)) total += AmountOf(row);
    requirement->SetText(QStringLiteral("Cash requirement  %1").arg(total.ToText()));
    PlacePayAll();
}

Money frmAPCheck::AmountOf(int row) const {
    return invoices[row].AmountOn(Date.Date());
}

void frmAPCheck::SetAction(QTreeWidgetItem* row, APCheckRun::Actions action) {
    row->setData(Action, Qt::UserRole, action);
    row->setText(Action, QString::fromLatin1(Looks[action].Name));
    for (int column = 0; column < ColumnCount; ++column) {
        row->setBackground(column, Looks[action].Color);
        row->setForeground(column, Qt::black);
    }
}

void frmAPCheck::NextAction(QTreeWidgetItem* row) {
    if (!row || finished) return;
    SetAction(row, APCheckRun::Actions((ActionOf(row) + 1) % 4));
    ShowRequirement();
}

// Marks all for payment but those of vendors who would owe the company something.
void frmAPCheck::PayAll() {
    const QList<int> unmarked = Marked(APCheckRun::None);
    std::map<QString, Money> totals;
    for (int row : unmarked + Marked(APCheckRun::Pay)) totals[invoices[row].Vendor] += AmountOf(row);
    QStringList leftOut;
    ChangeRows([&] {
        for (int row : unmarked) {
            const QString& vendor = invoices[row].Vendor;
            if (totals[vendor] >= Money())
                SetAction(list->topLevelItem(row), APCheckRun::Pay);
            else
                leftOut << vendor.trimmed();
        }
    });
    ShowRequirement();
    leftOut.removeDuplicates();
    if (!leftOut.isEmpty())
        ShowStatus(QStringLiteral("Not marked, since credit memos exceed invoices: %1")
                       .arg(leftOut.join(QStringLiteral(", "))));
}

QList<int> frmAPCheck::Marked(APCheckRun::Actions action) const {
    QList<int> rows;
    for (int row = 0; row < invoices.size(); ++row)
        if (const QTreeWidgetItem* item = list->topLevelItem(row);
            !item->isHidden() && ActionOf(item) == action)
            rows.append(row);
    return rows;
}

bool frmAPCheck::IsChanged(int row) const {
    const QTreeWidgetItem* item = list->topLevelItem(row);
    return !item->isHidden() && ActionOf(item) != (invoices[row].Hold ? APCheckRun::Hold : APCheckRun::None);
}

QString frmAPCheck::GiveUpQuestion() {
    for (int row = 0; row < invoices.size() && !finished; ++row)
        if (IsChanged(row)) return QStringLiteral("Discard what you have marked?");
    return {};
}

// Under the column of the actions
void frmAPCheck::PlacePayAll() {
    QWidget* label = requirement->Widget();
    const int room = list->header()->sectionPosition(Action) - fontMetrics().averageCharWidth();
    label->setFixedWidth(std::max(label->sizeHint().width(), room));
}

// What stands above them

void frmAPCheck::ShowWarning() {
    const QDate date = Date.Date();
    if (date.isValid()) Warning->setVisible(ControlInfo().IsInGLOpenMonth(date) != 1);
}

bool frmAPCheck::CheckNumberLeft() {
    const int number = int(NextCheck.Number()), next = AvailableCheckNumber(Accounts.Chosen().CashAccount);
    const auto use = [this](int check) {
        NextCheck.SetText(QString::number(check));
        return true;
    };
    if (number == 0) return use(next);
    if (!CheckNumberInUse(number, false)) {
        reuseVoided = false; // it was agreed to for another number
        return true;
    }
    if (!CheckNumberInUse(number, reuseVoided)) return true;
    if (CheckNumberInUse(number, true))
        return use(Message(QStringLiteral("The check number you are about to use (%1) has already been "
                                          "assigned.  The next available check number is %2.  Use %2?")
                               .arg(number)
                               .arg(next),
                           YesNo | QuestionIcon) == AnswerYes
                       ? next
                       : 0);
    reuseVoided =
        Message(QStringLiteral("Check %1 has been voided.\nDo you wish to reuse this check?").arg(number),
                YesNo | QuestionIcon) == AnswerYes &&
        Message(QStringLiteral("If you reuse this voided check number any other voided check "
                               "numbers encountered during this run will also be reused.\nDo you "
                               "wish to continue?"),
                YesNo | QuestionIcon) == AnswerYes;
    return use(reuseVoided ? number : next);
}

// OK

bool frmAPCheck::Validate() {
    if (!CheckPostingDate(Date.Date(), windowTitle())) return false;
    clsControlInfo information;
    information.Read();
    const bool isOtherBank = Accounts.Chosen().CashAccount != 0; // its numbers leave the next one
    if (!isOtherBank && NextCheck.Number() < information.NextCheckNumber() &&
        Message(QStringLiteral("The next check number was %1.  It is now %2.  Did you intend to set it to a "
                               "lower number?")
                    .arg(information.NextCheckNumber())
                    .arg(NextCheck.Number()),
                YesNo | QuestionIcon) != AnswerYes)
        return false;
    if (!Accounts.Accepts()) return false;
    const int number = int(NextCheck.Number()), next = AvailableCheckNumber(Accounts.Chosen().CashAccount);
    if (number == 0 || CheckNumberInUse(number, true)) {
        if (Message(QStringLiteral("The check number you are about to use (%1) has already been "
                                   "assigned.\nThe next available check number is %2.\nUse %2?")
                        .arg(number)
                        .arg(next),
                    YesNo | QuestionIcon) != AnswerYes) {
            NextCheck.Focus();
            return false;
        }
        NextCheck.SetText(QString::number(next));
    }
    return CheckLines() && CheckTotals() && MayDelete();
}

bool frmAPCheck::MayDelete() {
    QStringList deleted;
    for (int row : Marked(APCheckRun::Delete))
        deleted << QStringLiteral("%1, invoice %2, %3")
                       .arg(invoices[row].Vendor.trimmed(), invoices[row].Invoice.trimmed(),
                            invoices[row].Net.ToText());
    constexpr qsizetype mostNamed = 15;
    const qsizetype others = deleted.size() - mostNamed;
    if (others > 0) deleted = deleted.first(mostNamed) << QStringLiteral("and %1 others").arg(others);
    return deleted.isEmpty() ||
           AskCarefully(QStringLiteral("You have marked these invoices to be deleted:\n\n%1\n\nDelete them?")
                            .arg(deleted.join(u'\n')));
}

// One that was on hold is listed also when none of its lines can be paid.
bool frmAPCheck::CheckLines() {
    for (int row : Marked(APCheckRun::Pay))
        if (const APUnpaidInvoice& invoice = invoices[row]; !invoice.PayableOn(Date.Date()))
            return Refuse(QStringLiteral("No line of invoice %1 for vendor %2 can be paid.\nIts open lines "
                                         "are on \"Hold\", or for other jobs.")
                              .arg(invoice.Invoice.trimmed(), invoice.Vendor.trimmed()));
    return true;
}

bool frmAPCheck::CheckTotals() {
    const QList<int> paid = Marked(APCheckRun::Pay);
    std::map<QString, Money> totals;
    for (int row : paid) totals[invoices[row].Vendor] += AmountOf(row);
    for (const auto& [vendor, total] : totals) {
        if (total <= Money()) return Refuse(NoCheckText(vendor, total));
    }
    if (!paid.isEmpty()) return true;
    if (Marked(APCheckRun::Hold).isEmpty() && Marked(APCheckRun::Delete).isEmpty())
        return Refuse(QStringLiteral("Please choose one or more invoices to pay."));
    return Message(QStringLiteral("You did not choose any invoices to be paid.\n\nDo you wish to continue?"),
                   YesNo | QuestionIcon) == AnswerYes;
}

void frmAPCheck::Process() {
    APCheckRun run;
    for (int row = 0; row < invoices.size(); ++row) {
        if (IsChanged(row))
            run.Choices.append(
                {invoices[row].Vendor, invoices[row].Invoice, ActionOf(list->topLevelItem(row))});
    }
    run.Date = Date.Date();
    run.FirstCheck = int(NextCheck.Number());
    run.ReuseVoided = reuseVoided;
    static_cast<APAccounts&>(run) = Accounts.Chosen();
    run.Jobs = filter.JobsToPay();

    if (!run.Process()) {
        if (run.IsOutdated) ListAnew();
        return;
    }
    AfterSave([&] {
        if (run.Checks.isEmpty()) return LoadInvoices();
        Finish(run);
    });
    ShowOutcome({{run.Checks.size(), "check", "written", run.Cash}});
}

void frmAPCheck::Finish(const APCheckRun& run) {
    finished = true;
    for (QPushButton* button : findChildren<QPushButton*>()) button->setEnabled(button == btnCancel);
    btnCancel->setText(QStringLiteral("Close"));
    const QString numbers = run.Checks.size() == 2
                                ? QStringLiteral("%1 and %2").arg(run.Checks[0]).arg(run.Checks[1])
                                : NumbersText(run.Checks);
    Body()
        .Note((run.Checks.size() == 1 ? QStringLiteral("Check %1 is written: %2.")
                                      : QStringLiteral("Checks %1 are written: %2."))
                      .arg(numbers, run.Cash.ToText()) +
                  QStringLiteral("  You can close this window."),
              "txtWritten")
        ->show();
    GrowToFit(*this);
    frmAPVendorYearEnd::OfferFor(run.Date);
    const QString title = QStringLiteral("AP Process Checks, Batch %1").arg(run.Batch);
    PrintJobPayments(title);
    EndGLBatch(
        {.Source = "AP", .Date = run.Date, .ReportTitle = title, .Caption = windowTitle(), .Ask = true});
    Lock.Release();
    if (Message(QStringLiteral("Print these checks now?"), YesNo | QuestionIcon) == AnswerYes) {
        for (Window* window : OpenWindows()) // one without these checks
            if (dynamic_cast<frmAPPrintChecks*>(window)) window->Close();
        OpenWindow<frmAPPrintChecks>(run.Checks);
    }
}

static const Command checks(
    "mnuAPChecksByRange",
    [] {
        if (!HaveVendors()) return false;
        if (clsAPInvoice().UnpaidInvoicesExist()) return true;
        AppMsgBox(NoUnpaidInvoices(clsAPInvoice().TransactionList().size()), InformationIcon,
                  QStringLiteral("Accounts Payable Process Invoices and Credit Memos"));
        return false;
    },
    [] {
        for (Window* window : OpenWindows()) // one that only shows its checks makes room
            if (const auto* former = dynamic_cast<frmAPCheck*>(window); former && former->IsFinished())
                window->Close();
        OpenWindow<frmAPCheck>();
    });

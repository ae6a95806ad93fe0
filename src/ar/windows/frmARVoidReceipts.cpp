#include "ar/windows/frmARVoidReceipts.h"

#include "ar/ARLibrary.h"
#include "ar/clsARCustomer.h"
#include "gl/GLBatch.h"
#include "shared/Colleagues.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include <QHeaderView>
#include <QLabel>
#include <QTreeWidget>

enum Columns { Number, Customer, Name, DepositDate, Check, Amount };

frmARVoidReceipts::frmARVoidReceipts()
    : Window(QStringLiteral("Void Receipts")), list(new QTreeWidget(&Body())) {
    Body().Note(QStringLiteral("Highlight the receipts that you want to void.  Hold the Ctrl key down to "
                               "highlight more than one."));
    list->setObjectName(QStringLiteral("gridLine"));
    list->setHeaderLabels({QStringLiteral("Receipt"), QStringLiteral("Customer"), QStringLiteral("Name"),
                           QStringLiteral("Deposit date"), QStringLiteral("Check"),
                           QStringLiteral("Amount")});
    list->headerItem()->setTextAlignment(Amount, Qt::AlignRight | Qt::AlignVCenter);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->setAllColumnsShowFocus(true);
    list->setAlternatingRowColors(true);
    list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    list->header()->setStretchLastSection(false);
    list->header()->setSectionResizeMode(Name, QHeaderView::Stretch);
    list->setMinimumSize(fontMetrics().averageCharWidth() * 90, fontMetrics().height() * 18);
    Body().AddGrowing(list);
    Button("btnVoid", QStringLiteral("&Void Receipts"), [this] { VoidSelected(); });
    ExitButton("btnExit", QStringLiteral("E&xit"));
    Load();
}

void frmARVoidReceipts::Load() {
    const ReadLock together(CompanyDatabase());
    QHash<QString, QString> names;
    for (const CodeAndName& customer : clsARCustomer().List()) names[customer.Code] = customer.Name;
    QList<QTreeWidgetItem*> rows;
    clsARReceipt row;
    for (const clsARReceipt& receipt : Each(row)) {
        if (receipt.Voided()) continue;
        auto* item = new QTreeWidgetItem({QString::number(receipt.Receipt()), receipt.Customer().trimmed(),
                                          names.value(receipt.Customer()), DateText(receipt.DepositDate()),
                                          receipt.Check(), receipt.Amount().ToText()});
        item->setTextAlignment(Amount, Qt::AlignRight | Qt::AlignVCenter);
        rows.append(item);
    }
    list->clear();
    list->addTopLevelItems(rows);
    list->scrollToBottom(); // the latest ones
}

void frmARVoidReceipts::VoidSelected() {
    AskForDate(); // there is no field that would
    ProcessLock lock;
    if (!TakeOrAsk(lock, "M02S1F04", QStringLiteral("Could not void receipts.\n%1"), windowTitle())) return;
    const QList<QTreeWidgetItem*> selected = list->selectedItems();
    if (selected.isEmpty()) {
        Message(QStringLiteral("Please highlight receipts you want to void."));
        return;
    }
    ControlInfo().Read();
    if (!CheckPostingDate(ControlInfo().SysDate(), windowTitle())) return;
    QList<int> chosen;
    for (const QTreeWidgetItem* row : selected) {
        const QString number = row->text(Check).isEmpty() ? row->text(Number) : row->text(Check);
        if (Message(QStringLiteral("You are voiding %1's receipt %2.\n\n%3, deposited %4, %5")
                        .arg(row->text(Customer), number, row->text(Name), row->text(DepositDate),
                             row->text(Amount)),
                    OKCancel | InformationIcon) == AnswerOK)
            chosen.append(row->text(Number).toInt());
    }
    if (chosen.isEmpty()) return;
    if (!voids.Process(chosen)) return Load();
    AfterSave([this] { Load(); });
    ShowVoided();
}

bool frmARVoidReceipts::MayClose() {
    voids.End();
    ShowVoided();
    return true;
}

static const Command voidReceipts(
    "mnuARVoidReceipts",
    [] {
        if (ReceiptsExist()) return true;
        AppMsgBox(QStringLiteral("There are no receipts in Accounts Receivable."), InformationIcon,
                  QStringLiteral("AR Void Receipts"));
        return false;
    },
    [] { OpenWindow<frmARVoidReceipts>(); });

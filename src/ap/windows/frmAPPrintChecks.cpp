#include "ap/windows/frmAPPrintChecks.h"

#include "ap/PrintAPCheck.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPVendor.h"
#include "ap/windows/frmCheckSetup.h"
#include "shared/Colleagues.h"
#include "shared/report/Sheet.h"
#include "shared/window/FormParts.h"
#include "shared/window/MainWindow.h"
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>

namespace {

// Waits until the user has seen to the printer; closed without its button, it ends the printing.
class frmWaitCheck : public Window {
public:
    frmWaitCheck(const QString& caption, const QString& heading, const QString& question,
                 const QString& ready)
        : Window(caption) {
        QLabel* title = Body().Note(heading);
        QFont large = title->font();
        large.setBold(true);
        large.setPointSizeF(large.pointSizeF() * 1.5);
        title->setFont(large);
        Body().Note(question);
        Body().Note(QStringLiteral("When all your reports have finished printing, you'll need to load check "
                                   "forms in your printer before printing checks."));
        SetDefault(Button("btnReady", ready, [this] { Done(); }));
    }
};

} // namespace

frmAPPrintChecks::frmAPPrintChecks(const QList<int>& ofRun)
    : Window(QStringLiteral("Select Checks to Print")), afterRun(!ofRun.isEmpty()),
      list(new QTreeWidget(&Body())) {
    Body().Note(
        QStringLiteral("To print a check again, see \"A vendor's check is spoiled or lost\" in the help."));
    TellHowToChoose(Body());
    list->setObjectName(QStringLiteral("lstChecks"));
    list->setHeaderLabels({QStringLiteral("Check"), QStringLiteral("Date"), QStringLiteral("Vendor"),
                           QStringLiteral("Name"), QStringLiteral("Amount")});
    list->headerItem()->setTextAlignment(4, Qt::AlignRight | Qt::AlignVCenter);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->setAllColumnsShowFocus(true);
    list->setAlternatingRowColors(true);
    ListChecks();
    list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    list->header()->setStretchLastSection(false);
    list->header()->setSectionResizeMode(3, QHeaderView::Stretch);
    list->setMinimumWidth(fontMetrics().averageCharWidth() * 90);
    if (list->topLevelItemCount() == 1) list->setCurrentItem(list->topLevelItem(0));
    if (afterRun) { // taken together: a thousand rows that are selected one by one take a second to be drawn
        list->selectAll();
        for (int row = 0; row < list->topLevelItemCount(); ++row)
            if (QTreeWidgetItem* check = list->topLevelItem(row); !ofRun.contains(check->text(0).toInt()))
                check->setSelected(false);
    }
    Body().AddGrowing(list);

    btnOK = Button("btnOK", QStringLiteral("OK"), [this] { PrintSelectedChecks(); });
    Button("btnSetup", QStringLiteral("&Setup"), [] { frmCheckSetup().Run(); });
    ExitButton("btnCancel", QStringLiteral("Cancel"));
    SetDefault(btnOK);
    const auto follow = [this] { btnOK->setEnabled(!list->selectedItems().isEmpty()); };
    connect(list, &QTreeWidget::itemSelectionChanged, this, follow);
    follow();
    connect(list, &QTreeWidget::itemDoubleClicked, btnOK, &QPushButton::click);
}

void frmAPPrintChecks::ListChecks() {
    const ReadLock together(CompanyDatabase());
    clsAPCheck check;
    for (int number : check.ListUnprinted()) {
        if (!check.Read("=", number)) continue;
        clsAPVendor vendor;
        vendor.Read("=", check.Vendor());
        auto* row =
            new QTreeWidgetItem(list, {QString::number(number), DateText(check.CheckDate()),
                                       check.Vendor().trimmed(), vendor.Name(), check.Amount().ToText()});
        row->setTextAlignment(4, Qt::AlignRight | Qt::AlignVCenter);
    }
}

QList<int> frmAPPrintChecks::Selected() const {
    QList<int> checks;
    for (const QTreeWidgetItem* row : list->selectedItems()) checks.append(row->text(0).toInt());
    std::sort(checks.begin(), checks.end());
    return checks;
}

void frmAPPrintChecks::PrintSelectedChecks() {
    HeldLock lock;
    if (!TakeOrAsk(lock, "M01S3F01",
                   QStringLiteral("The check information is currently unavailable. \n%1\nTry again in a "
                                  "moment or press Cancel."),
                   windowTitle()))
        return;
    const bool isDone = FormsAreLoaded() && SayErrors([this] { PrintChecks(Selected()); }, windowTitle());
    lock.Release();
    if (isDone) Close();
}

bool frmAPPrintChecks::FormsAreLoaded() {
    if (!afterRun) {
        Message(QStringLiteral("Load check forms into your printer."), OKOnly);
        return true;
    }
    return frmWaitCheck(QStringLiteral("Wait for Reports"), QStringLiteral("WAIT!"),
                        QStringLiteral("Are your reports finished?"),
                        QStringLiteral("My reports are finished."))
               .Run() &&
           frmWaitCheck(QStringLiteral("Load Check Forms"), QStringLiteral("Load Check Forms"),
                        QStringLiteral("Did you load checks in the printer?"),
                        QStringLiteral("Check forms are loaded."))
               .Run();
}

void frmAPPrintChecks::PrintChecks(const QList<int>& checks) {
    clsAPCheck check;
    for (int number : checks) {
        const bool isValid = check.Read("=", number) && !check.Vendor().isEmpty();
        if (isValid && !check.Printed()) continue;
        Message((isValid ? QStringLiteral("Check %1 has already been printed.\nPrint Checks will now end.")
                         : QStringLiteral("Check %1 has been voided.\nPrint Checks will now end."))
                    .arg(number));
        return;
    }
    QList<int> overflowing;
    for (Progress progress(QStringLiteral("Printing checks"), int(checks.size())); int number : checks) {
        bool overflow = false;
        const CheckPrint printed = PrintAPCheck(number, overflow);
        progress.Advance();
        if (printed == NotPrinted) {
            Message(QStringLiteral("Could not print check %1.\nWill not attempt to print more checks.")
                        .arg(number) +
                    NoPrinterText());
            return;
        }
        if (overflow) overflowing << number;
        if (printed == Marked || number == checks.last())
            continue; // else the next one couldn't be marked either
        Message(QStringLiteral("The checks after %1 were not printed.").arg(number));
        break;
    }
    if (overflowing.isEmpty()) return;
    Message(QStringLiteral("Load regular paper into your printer for additional check information."), OKOnly);
    PrintInvoicesPaid(overflowing);
}

static const Command checks(
    "mnuAPPrintChecks",
    [] {
        if (!clsAPCheck().ListUnprinted().isEmpty()) return true;
        AppMsgBox(
            QStringLiteral("There are no unprinted checks in Accounts Payable.\n\nTo print a check again, "
                           "set \"Printed?\" to No under \"Accounts Payable\", \"Add/Edit\", \"Checks\".  "
                           "See \"A vendor's check is spoiled or lost\" in the help."),
            InformationIcon, QStringLiteral("Print Checks"));
        return false;
    },
    [] { OpenWindow<frmAPPrintChecks>(); });

#include "ap/clsAPVendor.h"
#include "exchange/windows/OrderGrid.h"
#include "gl/windows/PostingCheck.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "po/POMessages.h"
#include "po/PONumbers.h"
#include "po/PriceImport.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/values/RangeList.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"
#include <QFileInfo>
#include <QPushButton>

namespace {

// The items of an estimate become purchase orders of one job.
class frmPOFromEstimating : public Window {
public:
    frmPOFromEstimating() : Window(QStringLiteral("Purchase Order: Create POs from Estimating")) {
        RefusalTitle = POTitle;
        Job.List(Codes::Jobs).ShowName().Check([this] { return CheckJob(); });
        Account.Check(PostingCheck(*this, Account, "Invalid GL Posting Account."));
        for (RangeButton* choice : {&Vendors, &Classes}) choice->Changed = [this] { Outdate(); };
        btnFile->setMinimumWidth(Vendors.sizeHint().width());
        btnProcess = Button("btnProcess", QStringLiteral("&Process"), [this] { Process(); });
        btnRefresh = Button("btnRefresh", QStringLiteral("&Refresh"), [this] { Refresh(); });
        btnCancel = Button("btnCancel", QStringLiteral("&Cancel"), [this] { Clear(); });
        ExitButton("btnExit", QStringLiteral("&Exit"));
        Clear();
    }

private:
    void UserChanged() override {
        btnRefresh->setEnabled(true);
        btnCancel->setEnabled(true);
    }

    bool CheckJob() {
        clsJCJob job;
        if (Job.IsBlank()) return true;
        if (!job.Read("=", Job.Text()))
            return Refuse(QStringLiteral("Job %1 is not on file.").arg(Job.Text().trimmed()));
        if (Job.Text() == loadedJob) return true;
        loadedJob = Job.Text();
        Account.SetText(job.Account() ? job.Account.Text() : QString());
        Rate.SetText(PercentageText(job.SalesTaxRate(), 4));
        return true;
    }

    void ChooseTransferFile() {
        const QString chosen = ChooseFile(
            QStringLiteral("Transfer File"),
            QStringLiteral("Estimates (e*.da? *.xls *.xlsx *.xml);;All files (*.*)"), EstimateFolder());
        if (chosen.isEmpty()) return;
        file = chosen;
        btnFile->setText(QStringLiteral("Transfer File: ") + QFileInfo(file).fileName());
        UserChanged();
        if (loaded) Outdate();
        Vendors.setFocus();
    }
    void Outdate() {
        UserChanged();
        if (!loaded) return;
        loaded = false;
        btnProcess->setEnabled(false);
        Tell(QStringLiteral("The selection parameters just changed. You must\nrefresh the grid in order to "
                            "reflect your new selection."),
             ExclamationIcon);
    }

    void Refresh() {
        if (!Grid.Finish()) return;
        if (!loaded && file.isEmpty()) {
            Refuse(QStringLiteral("Estimating Transfer File not found."), ExclamationIcon);
            return;
        }
        std::optional<EstimatedItems> read;
        if (!loaded) {
            QString problem;
            read = EstimatedItems::Read(file, problem);
            if (!read) {
                Refuse(QStringLiteral("Could not open the transfer file.\n\n") + problem);
                return;
            }
            items.clear();
            waiting = read->Items;
        }
        QStringList left = read ? read->LeftOut : QStringList();
        if (!TakeIn(left)) return Close();
        Grid.Show(items);
        loaded = true;
        btnProcess->setEnabled(!items.isEmpty());
        if (!left.isEmpty()) Tell(FirstLines(QStringLiteral("These items were left out:"), left));
        Grid.Grid.FocusHere();
    }
    // Puts the items that wait on new orders. Those of unknown vendors wait on until these are added.
    bool TakeIn(QStringList& left) {
        QList<GroupedItem> taken;
        QMap<QString, QStringList> unknown; // vendors, and their items
        int last = 0;
        const ReadLock together(CompanyDatabase());
        for (OrderItem item : std::exchange(waiting, {})) {
            if (item.Vendor.isEmpty()) item.Vendor = "BLANK";
            if (!clsAPVendor().Read("=", item.Vendor)) {
                if (item.Vendor == u"BLANK")
                    return Refuse(item.Source + QStringLiteral(
                                                    ": it has no vendor and cannot be processed. Must create "
                                                    "'BLANK' vendor and try later."),
                                  StopIcon);
                unknown[item.Vendor.trimmed()] << item.Source;
                waiting << item;
            } else if (!KeyInRangeList(Vendors.List(), item.Vendor, 6)) {
                continue;
            } else if (item.Class.isEmpty()) {
                left << item.Source + QStringLiteral(": it has no class.");
            } else if (KeyInRangeList(Classes.List(), item.Class, 1)) {
                taken.append({item, item.Vendor, 0, item.Extended()});
            }
        }
        ProposeGroups(taken);
        for (const GroupedItem& item : std::as_const(items)) last = std::max(last, item.Group);
        for (GroupedItem& item : taken) item.Group += last;
        items += taken;
        left = OfUnknownVendors(unknown) + left;
        return true;
    }

    void Process() {
        const auto refuse = [this](Entry& field, const char* text) {
            Refuse(QString::fromLatin1(text), field, ExclamationIcon);
        };
        if (!Grid.Finish()) return;
        if (Job.IsBlank()) return refuse(Job, "Must have a valid job code to perform the operation.");
        if (!CheckJob()) return Job.Focus(); // it may have been deleted
        if (!Account.Number()) return refuse(Account, "Must enter a valid GL Posting Account.");
        ControlInfo().Read();
        if (PONumberingNow() == PONumbering::Typed) {
            Refuse(QStringLiteral("The PO numbering is turned off in Control Information. Cannot process a "
                                  "batch creation of "
                                  "POs at this time."));
            return Clear();
        }
        if (const QString problem = GroupProblem(items); !problem.isEmpty()) {
            Refuse(problem, ExclamationIcon);
            return Grid.Grid.FocusHere();
        }
        NewOrder order;
        order.Job = FormatKey(Job.Text(), 6);
        order.Account = int(Account.Number());
        clsJCJob present;
        order.TaxRate = !Rate.IsBlank()                ? Rate.Decimal()
                        : present.Read("=", order.Job) ? present.SalesTaxRate()
                                                       : 0;
        order.DeliveryDate = Delivery.Date();
        QList<GroupedItem> sorted = items;
        std::stable_sort(sorted.begin(), sorted.end(),
                         [](const GroupedItem& a, const GroupedItem& b) { return a.Group < b.Group; });
        for (GroupedItem& item : sorted) item.Item.Vendor = item.Vendor;
        const auto describe = [&order](const OrderItem& first) {
            clsJCCategory category;
            const bool isNamed = category.Read("=", order.Job, first.Category) && category.Name() != Unnamed;
            return isNamed ? category.Name() : first.Name;
        };
        QStringList orders;
        const bool done = RunInTransaction(CompanyDatabase(), POTitle,
                                           [&] { orders = CreateOrders(OrdersOf(order, sorted, describe)); });
        if (!done) return;
        if (orders.isEmpty()) // all is on order: what that lacks may get a PO # of its own now
            return Tell(QStringLiteral("No validated information was transferred to PO."));
        ShowStatus(QStringLiteral("Purchase orders created: %1").arg(orders.join(QStringLiteral(", "))));
        Clear();
    }

    void Clear() {
        for (Entry* field : {&Job, &Account, &Rate, &Delivery}) field->Clear();
        file.clear();
        loadedJob.clear();
        btnFile->setText(QStringLiteral("Transfer File"));
        loaded = false;
        for (RangeButton* choice : {&Vendors, &Classes}) choice->SetList({});
        items.clear();
        waiting.clear();
        Grid.Clear();
        for (QPushButton* button : {btnProcess, btnRefresh, btnCancel}) button->setEnabled(false);
        Job.Focus();
    }

    QString file, loadedJob;
    QList<GroupedItem> items;
    QList<OrderItem> waiting; // of vendors who are not on file
    bool loaded = false;      // the grid shows what the choices ask for
    Form& Header = Body().Column();
    Entry& Job = Header.Code("fldJob", QStringLiteral("Job"));
    Entry& Account = Header.Account("fldAccount", QStringLiteral("WIP Account"));
    Entry& Rate = Header.Percent("fldRate", QStringLiteral("Sales Tax Rate"), nullptr, -999.99, 999.99, 4);
    Entry& Delivery = Header.Date("fldDelivery", QStringLiteral("Delivery Date"));
    Form& Choices = Body().Beside().Column();
    QPushButton* btnFile =
        Choices.Button("btnFile", QStringLiteral("Transfer File"), [this] { ChooseTransferFile(); });
    RangeButton& Vendors = Choices.Range("btnVendors", QStringLiteral("All &Vendors"), Codes::Vendors);
    RangeButton& Classes = Choices.Range("btnClasses", QStringLiteral("All C&lasses"), Codes::Classes);
    OrderGrid Grid{Body()};
    QPushButton *btnProcess, *btnRefresh, *btnCancel;
};

const Command estimates("mnuPOFromEstimating", [] { OpenWindow<frmPOFromEstimating>(); });

} // namespace

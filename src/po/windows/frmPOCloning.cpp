#include "ap/clsAPVendor.h"
#include "jc/clsJCJob.h"
#include "po/POClone.h"
#include "po/POMessages.h"
#include "po/PONumbers.h"
#include "po/clsPOPending.h"
#include "po/windows/OrderRanges.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"

namespace {

// The system numbers the copies of any number of orders, or the user the copy of one.
class frmPOCloning : public Window {
public:
    frmPOCloning() : Window(QStringLiteral("Purchase Order: Copy Existing PO's (Cloning)")) {
        RefusalTitle = POTitle;
        if (isTyped)
            AskForOrder();
        else
            AskForRanges();
        SetUpCopy();
        btnCopy = Button("btnCopy", QStringLiteral("&Copy"), [this] { Copy(); });
        btnCancel = Button("btnCancel", QStringLiteral("Ca&ncel"), [this] { Reset(); });
        ExitButton("btnExit", QStringLiteral("&Exit"));
        SetDefault(btnCopy);
        Reset();
    }

private:
    void UserChanged() override { EnableButtons(true); }
    void EnableButtons(bool enabled) {
        btnCopy->setEnabled(enabled);
        btnCancel->setEnabled(enabled);
    }

    void AskForOrder() {
        const CodeContext context{.Module = CodeContext::PO};
        Original = &Existing.Code("fldOriginal", QStringLiteral("PO Number"), nullptr, 10);
        Original->Pick([context] { return PickCode(Codes::PurchaseOrders, context); }).Check([this] {
            return ShowOriginal();
        });
        OfOriginal = &Existing.Display("txtOriginal", QStringLiteral("Vendor, Job"));
    }
    bool ShowOriginal() {
        clsPOPending order;
        const bool known = Original->IsBlank() || order.Read("=", Original->Text());
        if (!known) Say(QStringLiteral("PO not on file."));
        OfOriginal->SetText(order.Number().isEmpty() || !known
                                ? QString()
                                : QStringLiteral("%1, %2   Category: %3   Class: %4")
                                      .arg(order.Vendor().trimmed(), order.Job().trimmed(),
                                           order.Category().trimmed(), order.Class()));
        return known;
    }

    void AskForRanges() {
        Orders = std::make_unique<OrderRanges>(Existing);
        Categories = &Existing.Range("btnCategories", QStringLiteral("All Cate&gories"), Codes::Categories,
                                     [this] { return CodeContext{.Job = Orders->Jobs.List()}; });
        Classes = &Existing.Range("btnClasses", QStringLiteral("All C&lasses"), Codes::Classes);
        const auto leadTo = [this](RangeButton& button, QWidget* next) {
            button.Changed = [this, next] {
                next->setFocus();
                UserChanged();
            };
        };
        leadTo(Orders->Vendors, &Orders->Numbers);
        leadTo(Orders->Numbers, &Orders->Jobs);
        leadTo(Orders->Jobs, Categories);
        leadTo(*Categories, Classes);
        leadTo(*Classes, Vendor.Widget());
    }

    void SetUpCopy() {
        Vendor.List(Codes::Vendors, [] { return CodeContext{.Database = 1}; }).ShowName().Check([this] {
            if (Vendor.IsBlank() || clsAPVendor().Read("=", Vendor.Text())) return true;
            return Refuse(QStringLiteral("Vendor not on file."));
        });
        Job.List(Codes::Jobs).ShowName().Check([this] {
            if (Job.IsBlank() || clsJCJob().Read("=", Job.Text())) return true;
            return Refuse(QStringLiteral("Job not on file."));
        });
        Number.Check([this] {
            if (Number.IsBlank() || !clsPOPending().Read("=", Number.Text())) return true;
            return Refuse(QStringLiteral("PO already on file."));
        });
        SalesTax.As(NewRateText(4));
        Taxable.Before = QStringLiteral("&Taxable Class");
        Taxable.Changed = [this] { UserChanged(); };
        Number.Show(isTyped);
        Preview.Show(!isTyped);
    }

    void Copy() {
        POClone run;
        if (isTyped) {
            if (Original->IsBlank()) {
                Say(QStringLiteral("Choose the purchase order to copy."), ExclamationIcon);
                return Original->Focus();
            }
            if (Number.IsBlank()) {
                Say(QStringLiteral("Missing new PO's number."), ExclamationIcon);
                return Number.Focus();
            }
            run.Originals.Numbers = Original->Text();
            run.Number = Number.Text();
        } else {
            run.Originals = Orders->Chosen();
            run.Originals.Categories = Categories->List();
            run.Originals.Classes = Classes->List();
        }
        run.Vendor = Vendor.Text();
        run.Job = Job.Text();
        if (!SalesTax.IsBlank()) run.TaxRate = SalesTax.Decimal();
        run.TaxableClasses = Taxable.List();
        run.Preview = Preview.IsChecked();
        const OrderChoice& from = run.Originals;
        const bool areChosen =
            !(from.Vendors + from.Numbers + from.Jobs + from.Categories + from.Classes).isEmpty();
        const QStringList copies = run.Run(AskForAll(areChosen, QStringLiteral("copied")));
        if (copies.isEmpty()) return;
        ShowOutcome({{copies.size(), "purchase order", "copied"}});
        Reset();
    }

    void Reset() {
        for (Entry* entry : {&Vendor, &Job, &Number, &SalesTax}) entry->Clear();
        Taxable.SetList({});
        Preview.SetChecked(false);
        if (isTyped) {
            Original->Clear();
            OfOriginal->Clear();
            Original->Focus();
        } else {
            Orders->Clear();
            Categories->SetList({});
            Classes->SetList({});
            Orders->Vendors.setFocus();
        }
        EnableButtons(false);
    }

    const bool isTyped = PONumberingNow() == PONumbering::Typed;
    Form& Existing = Body().Frame(QStringLiteral("Existing PO's"));
    Entry *Original = nullptr, *OfOriginal = nullptr;
    std::unique_ptr<OrderRanges> Orders;
    RangeButton *Categories = nullptr, *Classes = nullptr;
    Form& New = Body().Frame(QStringLiteral("New PO's"));
    Entry& Vendor = New.Code("fldVendor", QStringLiteral("Vendor"));
    Entry& Job = New.Code("fldJob", QStringLiteral("Job"));
    Entry& Number = New.Code("fldNumber", QStringLiteral("PO Number"), nullptr, 10);
    Entry& SalesTax = New.Percent("fldSalesTax", QStringLiteral("Sales Tax"));
    RangeButton& Taxable = New.Range("btnTaxable", QStringLiteral("&Taxable Classes: All"), Codes::Classes);
    QLabel* Explanation =
        New.Note(QStringLiteral("Leave blank what stays the same as in the existing purchase order."));
    Entry& Preview = Body().CheckBox("chkPreview", QStringLiteral("Preview verification report"));
    QPushButton *btnCopy, *btnCancel;
};

const Command cloning("mnuPOCloning", [] { OpenWindow<frmPOCloning>(); });

} // namespace

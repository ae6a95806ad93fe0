#include "ap/clsAPVendor.h"
#include "po/POMessages.h"
#include "po/POReprice.h"
#include "po/clsPOPending.h"
#include "po/windows/OrderRanges.h"
#include "shared/window/MainWindow.h"

namespace {

// One rate: what an example order has, and the new one, typed in percent or as the amount of that order.
class NewRate {
public:
    NewRate(Form& form, const QString& label, const QByteArray& name, int places = 2)
        : Rate(form.Percent(QByteArray("fld" + name + "Rate").constData(), label)),
          Amount(form.Beside().Amount(QByteArray("fld" + name + "Amount").constData(),
                                      QStringLiteral("Amount"))),
          OldRate(form.Beside().Total(QByteArray("lbl" + name + "Rate").constData(), QStringLiteral("Now"))),
          OldAmount(form.Beside().Total(QByteArray("lbl" + name + "Amount").constData(), {})),
          decimals(places) {
        Rate.As(NewRateText(decimals));
        Rate.Check([this] { return Show(); });
        Amount.Corrected([this](const QString&) {
            const Money base = Base();
            if (Amount.IsBlank() || base.IsZero())
                Rate.Clear();
            else
                Rate.SetText(PercentageText(
                    std::clamp(100 * Amount.Amount().ToDouble() / base.ToDouble(), -999.99, 999.99),
                    decimals));
            Show();
        });
    }
    NewRate(const NewRate&) = delete;
    NewRate& operator=(const NewRate&) = delete;

    std::function<Money()> Base; // of the example order, on which the rate is taken
    std::function<void()> Changed;

    std::optional<double> Chosen() const {
        return Rate.IsBlank() ? std::nullopt : std::optional(Rate.Decimal());
    }
    void ShowExample(double rate, Money amount) {
        OldRate.SetText(PercentageText(rate, decimals));
        OldAmount.SetAmount(amount);
        oldAmount = amount;
        ShowAmount();
    }
    // What the example order will have
    Money Result() const { return Chosen() ? Base().Times(*Chosen() / 100) : oldAmount; }
    void ShowAmount() {
        if (Chosen())
            Amount.SetAmount(Result());
        else
            Amount.Clear();
    }
    void Clear() {
        Rate.Clear();
        Amount.Clear();
    }

    Entry &Rate, &Amount;

private:
    bool Show() {
        ShowAmount();
        Changed();
        return true;
    }
    Entry &OldRate, &OldAmount;
    const int decimals;
    Money oldAmount;
};

class frmPORepricePendings : public Window {
public:
    frmPORepricePendings()
        : Window(QStringLiteral("Purchase Order: Reprice Pendings")),
          Numbers(Body().Range("btnPOs", QStringLiteral("All &PO's"), Codes::PurchaseOrders,
                               [] { return CodeContext{.Module = CodeContext::PO, .WhatPO = 1}; })),
          Rates(Body().Frame(QStringLiteral("New Rates"))), Tax(Rates, QStringLiteral("Tax"), "Tax", 4),
          Freight(Rates, QStringLiteral("Freight"), "Freight"),
          Discount(Rates, QStringLiteral("Discount"), "Discount"),
          Example(Body().Frame(QStringLiteral("Example"))),
          Number(Example.Display("lblNumber", QStringLiteral("Purchase order"))),
          Gross(Example.Total("lblGross", QStringLiteral("Gross"))),
          OldNet(Example.Total("lblOldNet", QStringLiteral("Total Net now"))),
          NewNet(Example.Beside().Total("lblNewNet", QStringLiteral("New Total Net"))),
          AuditTrail(Body()
                         .Frame(QStringLiteral("Audit Trail"))
                         .Options("optAudit", {QStringLiteral("Detail"), QStringLiteral("None"),
                                               QStringLiteral("Summary")})) {
        RefusalTitle = POTitle;
        Vendor.List(Codes::Vendors, [] { return CodeContext{.Database = 1}; }).ShowName().Check([this] {
            if (Vendor.IsBlank() || clsAPVendor().Read("=", Vendor.Text())) return true;
            return Refuse(QStringLiteral("Vendor Not on file."), ExclamationIcon);
        });
        for (NewRate* rate : {&Tax, &Freight}) {
            rate->Base = [this] { return Gross.Amount(); };
            rate->Changed = [this] { ShowNet(); };
        }
        Discount.Base = [this] { return NewNet.Amount(); };
        Discount.Changed = [] {};
        Numbers.Changed = [this] {
            ShowExample();
            UserChanged();
            Tax.Rate.Focus();
        };
        btnReprice = Button("btnReprice", QStringLiteral("&Reprice"), [this] { Reprice(); });
        btnCancel = Button("btnCancel", QStringLiteral("&Cancel"), [this] { Reset(); });
        ExitButton("btnExit", QStringLiteral("&Exit"));
        SetDefault(btnReprice);
        Reset();
    }

private:
    void UserChanged() override { EnableButtons(true); }
    void EnableButtons(bool enabled) {
        btnReprice->setEnabled(enabled);
        btnCancel->setEnabled(enabled);
    }
    POReprice Chosen() const {
        POReprice run;
        run.Numbers = Numbers.List();
        run.Vendor = Vendor.Text();
        run.TaxRate = Tax.Chosen();
        run.FreightRate = Freight.Chosen();
        run.DiscountRate = Discount.Chosen();
        run.AuditTrail = AuditTrail.Index();
        return run;
    }
    // The first of the chosen orders shows what the new rates come to.
    void ShowExample() {
        const QStringList numbers = Chosen().Chosen();
        clsPOPending order;
        if (!numbers.isEmpty()) order.Read("=", numbers.first());
        const clsPORevisions& totals = order.PORevision();
        Number.SetText(order.Number().trimmed());
        Gross.SetAmount(totals.GrossAmount());
        OldNet.SetAmount(totals.NetAmount());
        Tax.ShowExample(totals.TaxRate(), totals.TaxAmount());
        Freight.ShowExample(totals.FreightRate(), totals.FreightAmount());
        ShowNet();
        Discount.ShowExample(totals.DiscountRate(), totals.DiscountAmount());
    }
    void ShowNet() {
        NewNet.SetAmount(Gross.Amount() + Tax.Result() + Freight.Result());
        Discount.ShowAmount();
    }
    void Reprice() {
        const int done = Chosen().Run(AskForAll(!Numbers.List().isEmpty(), QStringLiteral("repriced")));
        if (!done) return;
        ShowOutcome({{done, "purchase order", "repriced"}});
        AfterSave([this] { Reset(); });
    }
    void Reset() {
        Vendor.Clear();
        for (NewRate* rate : {&Tax, &Freight, &Discount}) rate->Clear();
        AuditTrail.SetIndex(POReprice::None);
        ShowExample();
        EnableButtons(false);
        Vendor.Focus();
    }

    Entry& Vendor = Body().Code("fldVendor", QStringLiteral("New Vendor"));
    QLabel* Explanation = Body().Note(
        QStringLiteral("Leave vendor field blank to keep the same vendor, and a percent blank to keep "
                       "the rate of each purchase order."));
    RangeButton& Numbers;
    Form& Rates;
    NewRate Tax, Freight, Discount;
    Form& Example;
    Entry &Number, &Gross, &OldNet, &NewNet;
    Entry& AuditTrail;
    QPushButton *btnReprice, *btnCancel;
};

const Command reprice("mnuPORepricePendings", [] { OpenWindow<frmPORepricePendings>(); });

} // namespace

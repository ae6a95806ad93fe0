#include "po/OrderUpkeep.h"
#include "po/POMessages.h"
#include "po/windows/OrderRanges.h"
#include "shared/window/MainWindow.h"
#include <QLabel>

namespace {

class frmPORemove : public Window {
public:
    frmPORemove() : Window(QStringLiteral("Purchase Order: Remove PO's")) {
        QPushButton* remove = Button("btnRemove", QStringLiteral("&Remove"), [this] { Remove(); });
        Button("btnCancel", QStringLiteral("&Cancel"), [this] { Reset(); });
        ExitButton("btnExit", QStringLiteral("&Exit"));
        SetDefault(remove);
        Orders.Jobs.Changed = [remove] { remove->setFocus(); };
        Type.Changed([this] { ShowType(); });
        Reset();
    }

private:
    bool IsPending() const { return Type.Index() == 1; }

    void ShowType() {
        Rule->setText(IsPending()
                          ? QStringLiteral("Entered between these dates and not invoiced, also revised ones.")
                          : QStringLiteral("Issued between these dates and complete."));
        if (Orders.Numbers.List().isEmpty()) return;
        Orders.Numbers.SetList({}); // those were of the other type
        Type.Focus();
    }
    void Remove() {
        if (Ending.Date() < Beginning.Date()) {
            Say(QStringLiteral("Invalid Issued Date Range."));
            return Beginning.Focus();
        }
        const auto ask = [this](int orders) {
            return !Orders.Numbers.List().isEmpty() ||
                   ::AskCarefully(
                       QStringLiteral(
                           "You have selected to remove All %1 POs with your removal criteria. \nYou "
                           "cannot undo once the deletion is complete. Do you want to continue?")
                               .arg(Type.Text()) +
                           OrdersConcerned(orders),
                       POTitle);
        };
        const int done =
            RemovePurchaseOrders(Orders.Chosen(), IsPending() ? Removal::Pending : Removal::Issued,
                                 Beginning.Date(), Ending.Date(), ask);
        if (!done) return;
        ShowOutcome({{done, "purchase order", "removed"}});
        Orders.Numbers.SetList({}); // they are gone
        Reset();
    }
    void Reset() {
        Type.SetIndex(0);
        ShowType();
        Beginning.SetDate(QDate(2001, 1, 1));
        Ending.SetDate(QDate::currentDate());
        Type.Focus();
    }

    Entry& Type = Body()
                      .Frame(QStringLiteral("Type To Remove"))
                      .Options("optType", {QStringLiteral("Issued"), QStringLiteral("Pending")});
    OrderRanges Orders{Body(), [this] { return IsPending() ? 1 : 2; }};
    Form& Dates = Body().Frame(QStringLiteral("Date Range"));
    QLabel* Rule = Dates.Note({}, "txtRule");
    Entry& Beginning = Dates.Date("fldBeginning", QStringLiteral("Beginning")).IfBlank([] {
        return DateText(QDate(2001, 1, 1));
    });
    Entry& Ending = Dates.Beside().Date("fldEnding", QStringLiteral("Ending")).IfBlank([] {
        return DateText(QDate::currentDate());
    });
};

const Command remove("mnuPORemove", [] { OpenWindow<frmPORemove>(); });

} // namespace

#include "ap/Retainage.h"
#include "ap/windows/PayeeNames.h"
#include "shared/Colleagues.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"

namespace {

// Releases or confiscates what the invoices of the chosen vendors and jobs hold back.
class frmAPProcessRetainage : public Window {
public:
    frmAPProcessRetainage() : Window(QStringLiteral("Accounts Payable Process Retainage")) {
        Action.SetIndex(0);
        SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { Process(); }));
        ExitButton("btnCancel", QStringLiteral("Cancel"));
    }

private:
    void Process() {
        ProcessLock lock;
        if (!TakeOrAsk(lock, "M01S2F04",
                       QStringLiteral("The data required to process retainage is unavailable.\n%1\nTry "
                                      "again or press Cancel."),
                       windowTitle()))
            return Close();
        const bool release = Action.Index() == 0;
        const auto chosen = [](const RangeButton& button, const char* all, const char* these) {
            return QString::fromLatin1(button.List().isEmpty() ? all : these) + button.List();
        };
        Money taken;
        const auto ask = [&](Money settled) {
            taken = settled;
            const QString question =
                QStringLiteral("You intend to %1 all outstanding retainage for %2, and %3. Do you wish "
                               "to continue?\n\n%4")
                    .arg(release ? QStringLiteral("release") : QStringLiteral("confiscate"),
                         chosen(Vendors, "all Vendors", "these Vendors: "),
                         chosen(Jobs, "all jobs", "these jobs: "),
                         (release ? QStringLiteral("%1 becomes payable.")
                                  : QStringLiteral("The vendors lose %1."))
                             .arg(settled.ToText()));
            const QString title = QStringLiteral("Confirmation required");
            return release ? AppMsgBox(question, YesNo | QuestionIcon, title) == AnswerYes
                           : ::AskCarefully(question, title);
        };
        const int waiting = ProcessRetainage(release ? Retainage::Release : Retainage::Confiscate,
                                             Vendors.List(), Jobs.List(), ask);
        if (waiting > 0)
            Message(QStringLiteral("Releasing retainage on these invoices created %1 transactions.\nYou must "
                                   "now Process New Invoices and Credit Memos to apply these changes to your "
                                   "invoices.")
                        .arg(waiting));
        if (waiting == 0) ShowStatus(QStringLiteral("Retainage confiscated: %1").arg(taken.ToText()));
        if (waiting >= 0) Close();
    }

    Entry& Action = Body().Options("rbnRelease", {QStringLiteral("Release"), QStringLiteral("Confiscate")});
    RangeButton& Vendors = Body().Range("btnVendors", QStringLiteral("All &Vendors"), Codes::Vendors);
    RangeButton& Jobs = Body().Range("btnJobs", QStringLiteral("All &Jobs"), Codes::Jobs);
};

const Command retainage(
    "mnuAPRetainage", [] { return HaveVendors(); }, [] { OpenWindow<frmAPProcessRetainage>(); });

} // namespace

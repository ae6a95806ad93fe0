/*
 * Asks for a password as consent and returns whether it was given. frmOverride is the shared
 * window and leaves the judgement to the check it is handed; SupervisorOverride and
 * MayReadLedgerOf supply different ones. HaveStopped builds on the first of these to clear the
 * sessions of stopped computers.
 */
#include "shell/windows/frmOverride.h"

#include "shared/Colleagues.h"
#include "shell/Opening.h"
#include "shell/windows/Shell.h"

// The comma puts the note into the window before the password field is made.
frmOverride::frmOverride(const QString& caption, const QString& reason,
                         std::function<bool(const QString&)> check)
    : Window(caption),
      Password((Body().Note(reason), Body().Password("fldPassword", QStringLiteral("&Password")))) {
    OKAndCancel([this, check = std::move(check)] {
        if (check(Password.Text())) return true;
        Message(QStringLiteral("The password is not correct."), ExclamationIcon);
        Password.SetText({});
        Password.Focus();
        // The third wrong password closes the window as refused.
        if (++Tries == 3) Done(false);
        return false;
    });
}

bool SupervisorOverride(int company) {
    const QString where =
        company == Session().Company ? QString() : QStringLiteral(" of company %1").arg(company);
    // A blank password that passes chooses the text only; OK is still needed for consent.
    return frmOverride(
               QStringLiteral("Supervisor Override"),
               (CheckPassword(company, SystemManager, {})
                    ? QStringLiteral("This needs the consent of the system manager%1.  User \"%2\" has no "
                                     "password yet: leave it blank and press OK.")
                    : QStringLiteral("This needs the consent of the system manager%1.  Enter the "
                                     "password of user \"%2\"."))
                   .arg(where, SystemManager),
               [company](const QString& password) { return CheckPassword(company, SystemManager, password); })
        .Run();
}

bool HaveStopped(const QStringList& users, const QString& refusal, const QString& title, bool& hasConsent) {
    // all_of is true for an empty list, so that case is refused separately; a single user who is
    // not elsewhere is enough to refuse.
    if (users.isEmpty() || !std::all_of(users.begin(), users.end(), IsElsewhere)) {
        AppMsgBox(refusal, InformationIcon, title);
        return false;
    }
    if (!AskCarefully(refusal + QStringLiteral("\n\nDid their computers stop without logging out?"), title))
        return false;
    // Consent given before is enough; it stays set for the caller even if clearing the sessions
    // fails.
    hasConsent = hasConsent || SupervisorOverride();
    if (!hasConsent) return false;
    return SayErrors([&] { ForgetSessions(users); }, title);
}

// Processes ask HaveStopped through Colleagues().
[[maybe_unused]] static const bool asks = (Colleagues().HaveStopped = HaveStopped, true);

bool MayReadLedgerOf(const CompanyEntry& company) {
    // Asked twice: GivePassword may add the company to OtherCompanies, and this list, not the
    // password alone, decides.
    const auto mayRead = [&company] { return Session().OtherCompanies.contains(company.Company); };
    return mayRead() || frmOverride(QStringLiteral("Company %1").arg(company.Company),
                                    QStringLiteral("Enter the password of user \"%1\" in that company, %2")
                                        .arg(Session().User, company.Name),
                                    [&](const QString& password) {
                                        Security().GivePassword(password);
                                        return mayRead();
                                    })
                            .Run();
}

/*
 * Checks a user's password, lets it be replaced, and opens the books of the chosen company. The
 * windows only check or store a password; EnterCompany starts the session, in a loop that tries
 * again after each remedy that reports success. The remedies return true for "try again", not for
 * "opened". They share hasConsent, which EnterCompany keeps for the length of its loop, so a
 * supervisor who has agreed once is not asked again.
 */
#include "shell/windows/frmLogin.h"

#include "shared/Session.h"
#include "shared/Settings.h"
#include "shared/data/Files.h"
#include "shared/data/Layouts.h"
#include "shell/Backup.h"
#include "shell/Opening.h"
#include "shell/Repair.h"
#include "shell/windows/Shell.h"
#include "shell/windows/frmBackup.h"
#include <QFileInfo>

namespace {

const QString LastUser = QStringLiteral("TWWin/LastUser");
constexpr int DemonstrationCompany = 2;

// Same order as the companies given, because frmLogin uses the index in the list as the index in
// Companies.
QStringList Captions(const QList<CompanyEntry>& companies) {
    QStringList captions;
    for (const CompanyEntry& company : companies)
        captions << QStringLiteral("%1  %2").arg(company.Company).arg(company.Name);
    return captions;
}

// Repair and restore need the supervisor's consent, and nobody else at work.
bool MayReplaceFiles(bool& hasConsent) {
    if (const QStringList others = OthersAtWork(); !others.isEmpty())
        return HaveStopped(
            others, QStringLiteral("%1 must exit the company first.").arg(others.join(QStringLiteral(", "))),
            ProgramTitle, hasConsent);
    return hasConsent = hasConsent || SupervisorOverride();
}

// True means that the opening is worth another try, which includes the case where the user keeps a
// data file found to be sound.
bool OfferRestore(QString reason, bool& hasConsent) {
    if (const QString later = UnreachedBackup(); !later.isEmpty()) reason += QStringLiteral("\n\n") + later;
    const QList<KnownBackup> backups = KnownBackups();
    // The first one reached is called the most recent in the question, so this relies on
    // KnownBackups listing the newest first.
    const auto backup = std::find_if(backups.begin(), backups.end(),
                                     [](const KnownBackup& known) { return known.IsReached; });
    const bool isKnown = backup != backups.end();
    const QString which =
        isKnown ? QStringLiteral("the most recent backup that can be reached, ") + backup->Text()
                : QStringLiteral("a backup that you choose");
    // Consent is asked for only after the user has agreed, and before a file is touched.
    if (!AskCarefully(QStringLiteral("%1\n\nRestore %2?").arg(reason, which)) || !MayReplaceFiles(hasConsent))
        return false;
    // Others may have answered the same question long before, and have worked since.
    if (const QString books = FindFile(CompanyDatabasePath());
        QFileInfo::exists(books) && !IsDamaged(books, "Control Information", CompanyLayout()) &&
        !AskCarefully(QStringLiteral("The data file is there and has no errors.  Another user may have "
                                     "restored or repaired it just now.\n\nReplace it anyway?")))
        return true;
    // If the known backup fails to be restored, the user may choose another; leaving that window
    // gives up.
    if (isKnown && Restored(backup->File)) return true;
    frmRestore another;
    return another.Run() && Restored(another.FileName());
}

bool Repaired(bool& hasConsent) {
    if (AppMsgBox(
            QStringLiteral("The data file of %1 is damaged.\n\nRepair it now?").arg(Session().CompanyName),
            YesNo | QuestionIcon) != AnswerYes)
        return OfferRestore(QStringLiteral("The data file is damaged."), hasConsent);
    if (!MayReplaceFiles(hasConsent)) return false;
    const RepairResult result = RepairCompany();
    // Tested before Done: a file beyond repair leads on to a restore, with the report as its
    // reason.
    if (result.IsLost) return OfferRestore(result.Report, hasConsent);
    AppMsgBox(result.Report, result.Done ? InformationIcon : StopIcon);
    return result.Done;
}

bool LetIn(const QString& user, const QString& reason, bool& hasConsent) {
    if (!AskCarefully(
            QStringLiteral(
                "%1\n\nIf that computer stopped without logging out, the system manager can let you "
                "in.  Do that now?")
                .arg(reason)))
        return false;
    hasConsent = hasConsent || SupervisorOverride();
    if (!hasConsent) return false;
    // Only this user's session is dropped; the next turn of the loop in EnterCompany then tries to
    // start one here.
    ForgetSession(user);
    return true;
}

} // namespace

bool EnterCompany(int company, const QString& user, const QString& password) {
    for (bool hasConsent = false;;) {
        OpeningResult result;
        {
            const WaitPointer wait; // half a save that a crash has left takes seconds
            result = StartSession(company, user);
        }
        // Cases that leave this false, a log-in on this computer or a plain failure, end the loop
        // after their message.
        bool again = false;
        switch (result.State) {
        case Opened::Yes:
            // Stored only after a successful opening, so a failed try does not change what is
            // proposed next time.
            ProgramSettings().setValue(LastCompany, company);
            ProgramSettings().setValue(LastUser, Session().User);
            Security().GivePassword(password);
            if (Security().MustTellOfBookkeeper())
                AppMsgBox(QStringLiteral(
                              "Anybody can log in to this company as \"%1\", who has no password.\n\nGive "
                              "that user one, or delete it, in \"Users and Access Rights\" (menu \"System "
                              "Supervisor\").")
                              .arg(Bookkeeper),
                          ExclamationIcon);
            return true;
        case Opened::LoggedInHere:
            AppMsgBox(result.Reason, InformationIcon);
            break;
        case Opened::LoggedInElsewhere:
            again = LetIn(user, result.Reason, hasConsent);
            break;
        case Opened::InUse:
            again =
                HaveStopped(result.InTheWay, ProgramTitle + QStringLiteral(" data in use\n") + result.Reason,
                            ProgramTitle, hasConsent);
            break;
        case Opened::Damaged:
            // A repair is not the last word: the next turn opens the file again and judges it
            // anew.
            again = Repaired(hasConsent);
            break;
        case Opened::NoFile:
        case Opened::NoBooks:
            again = OfferRestore(result.Reason, hasConsent);
            break;
        case Opened::Failed:
            AppMsgBox(result.Reason, StopIcon);
        }
        if (!again) {
            // Not earlier, because Repaired reads Session().CompanyName after a failed start.
            EndSession();
            return false;
        }
    }
}

// Companies is declared before the entries in the class and so is ready when Captions reads it.
frmLogin::frmLogin()
    : Window(QStringLiteral("Log In to ") + ProgramTitle),
      Company(Body().Choice("fldCompany", QStringLiteral("&Company"), Captions(Companies))),
      User(Body().Text("fldUser", QStringLiteral("&User")).Size(20).List([this] { return Users(); })),
      Password(Body().Password("fldPassword", QStringLiteral("&Password"))) {
    const QSettings& settings = ProgramSettings();
    // EnterCompany writes LastCompany when it succeeds, so this holds until somebody has got in.
    const bool firstStart = !settings.contains(LastCompany);
    const int proposed = settings.value(LastCompany, DemonstrationCompany).toInt();
    // The first company stands in when the proposed one is no longer in the list.
    Company.SetIndex(0);
    for (int i = 0; i < Companies.size(); ++i)
        if (Companies[i].Company == proposed) Company.SetIndex(i);
    User.SetText(settings.value(LastUser, SystemManager).toString());
    if (firstStart)
        Body().Note(
            QStringLiteral("Press Enter to look around in the demonstration company.  Its manager has no "
                           "password yet; \"Set Password\" gives one."));
    SetDefault(Button("btnLogin", QStringLiteral("&Log In"), [this] {
        if (LogIn()) Done();
    }));
    Button("btnPassword", QStringLiteral("&Set Password"), [this] { SetPassword(); });
    ExitButton("btnExit", QStringLiteral("E&xit"));
}

void frmLogin::BeginWithPassword() {
    // The numbers differ if the last company is gone and the first one was proposed instead; the
    // focus then stays where it is.
    if (ProgramSettings().value(LastCompany).toInt() == CompanyNumber()) Password.Focus();
}

// An unknown company changes nothing; a blank user keeps the name already there.
bool frmLogin::Propose(int company, const QString& user) {
    for (int i = 0; i < Companies.size(); ++i) {
        if (Companies[i].Company != company) continue;
        Company.SetIndex(i);
        if (!user.isEmpty()) User.SetText(user);
        Password.Focus();
        return true;
    }
    return false;
}

int frmLogin::CompanyNumber() const {
    // No choice counts as the first company, and an empty list gives the number of a default
    // CompanyEntry instead of reading past the end.
    return Companies.value(std::max(0, Company.Index())).Company;
}

CodeList frmLogin::Users() const {
    CodeList users;
    for (const QString& user : Security().Users(CompanyNumber())) users.append({user, {}});
    return users;
}

bool frmLogin::LogIn() {
    if (CheckPassword(CompanyNumber(), UserName(), Password.Text())) return true;
    Message(QStringLiteral("The user name or the password is not correct."), ExclamationIcon);
    Password.SetText({});
    Password.Focus();
    return false;
}

void frmLogin::SetPassword() {
    // Case is ignored: "smith" is accepted when the list has "Smith".
    if (Security().Users(CompanyNumber()).contains(UserName(), Qt::CaseInsensitive))
        frmPassword(CompanyNumber(), UserName()).Run();
    else
        Message(QStringLiteral("There is no such user in this company."), ExclamationIcon);
}

frmPassword::frmPassword(int company, const QString& user)
    : Window(QStringLiteral("Password of %1").arg(user)), CompanyNumber(company), UserName(user) {
    // Hidden when a blank password passes; Save then checks the blank text of the hidden field,
    // which passes as well.
    Old.Show(!CheckPassword(company, user, {}));
    OKAndCancel([this] { return Save(); });
}

// Enter goes on to a field that is still blank.
bool frmPassword::IsFilledIn(Entry& password, const char* request) {
    if (!password.Text().isEmpty()) return true;
    // Enter in another field only moves the focus here; the request appears when Enter is pressed
    // here with nothing typed.
    if (password.Widget()->hasFocus()) return Refuse(QString::fromLatin1(request), password);
    password.Focus();
    return false;
}

bool frmPassword::Save() {
    if (!CheckPassword(CompanyNumber, UserName, Old.Text())) {
        Message(QStringLiteral("The current password is not correct."), ExclamationIcon);
        Old.SetText({});
        Old.Focus();
        return false;
    }
    if (!IsFilledIn(New, "Please enter the new password.") ||
        !IsFilledIn(Repeated, "Please type the new password again."))
        return false;
    if (New.Text() != Repeated.Text()) {
        Message(QStringLiteral("The new passwords differ.  Please type them again."), ExclamationIcon);
        New.SetText({});
        Repeated.SetText({});
        New.Focus();
        return false;
    }
    clsUser user;
    if (!user.Read("=", CompanyNumber, UserName)) return false;
    user.SetPassword(New.Text());
    return user.Save();
}

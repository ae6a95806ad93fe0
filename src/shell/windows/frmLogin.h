#pragma once

#include "shared/window/Window.h"
#include "shell/clsSecurity.h"

// Asks who works in which company. It proposes the last log-in; at the first start the demonstration company
// and its manager, so that Enter is enough.
class frmLogin : public Window {
public:
    frmLogin();
    void BeginWithPassword(); // when the last log-in is proposed
    // What a shortcut asks for. False: there is no such company.
    bool Propose(int company, const QString& user = {});
    int CompanyNumber() const;
    QString UserName() const { return User.Text().trimmed(); }
    QString GivenPassword() const { return Password.Text(); }

private:
    CodeList Users() const;
    bool LogIn();
    void SetPassword();

    const QList<CompanyEntry> Companies = Security().Companies();
    Entry& Company;
    Entry& User;
    Entry& Password;
};

// A user's new password, typed twice. It is never blank: who may log in without one is said in frmUsers.
class frmPassword : public Window {
public:
    frmPassword(int company, const QString& user);

private:
    bool Save();
    bool IsFilledIn(Entry& password, const char* request);

    int CompanyNumber;
    QString UserName;
    Entry& Old = Body().Password("fldOld", QStringLiteral("&Present password"));
    Entry& New = Body().Password("fldNew", QStringLiteral("&New password"));
    Entry& Repeated = Body().Password("fldRepeated", QStringLiteral("New password &again"));
};

// Logs a user in whose password was checked (it may open other companies' ledgers to him too), and helps when the
// company cannot be opened: repair, restore, a session left on a computer that stopped. False: the user is not in a
// company now.
bool EnterCompany(int company, const QString& user, const QString& password = {});

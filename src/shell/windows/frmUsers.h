/*
 * Declares the window for entering users and their rights: the overrides supply this window's part
 * of opening, saving, deleting and clearing an entry, all on the one User record.
 */
#pragma once

#include "shared/window/EntryWindow.h"
#include "shell/clsSecurity.h"

class QCheckBox;

// Who may work in the company, and what each of them may do.
class frmUsers : public EntryWindow {
public:
    frmUsers();

protected:
    bool OpenEntry() override;
    bool MayBegin() override;
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void ClearEntry() override;
    void EnableEntry(bool isOpen) override;

private:
    QWidget* MakeRights();
    void ShowRights(const QString& access);
    QString ChosenRights() const;

    clsUser User;
    // User has to stay declared above the fields, since members are initialised in that order and
    // Name is bound to User.User.
    Entry& Name = Body().Text("fldUser", QStringLiteral("&User"), &User.User);
    Entry& NewPassword = Body().Password("fldPassword", QStringLiteral("New &password"));
    Entry& Repeated = Body().Beside().Password("fldRepeated", QStringLiteral("a&gain"));
    Entry& NoPassword = Body().CheckBox("chkNoPassword", QStringLiteral("&Logs in without a password"));
    QCheckBox* all = nullptr;
    QList<std::pair<QString, QCheckBox*>> rights; // by access code
    QWidget* table;
};

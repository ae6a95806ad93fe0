#include "shell/windows/frmUsers.h"

#include "shared/window/MainWindow.h"
#include "shell/Access.h"
#include "shell/Opening.h"
#include "shell/windows/Shell.h"
#include <QCheckBox>
#include <QGroupBox>

frmUsers::frmUsers() : EntryWindow(QStringLiteral("Users and Access Rights")), table(MakeRights()) {
    Name.Key().MayBeNew().Hint(QStringLiteral("Choose a user, or type the name of a new one")).List([] {
        CodeList users;
        for (const QString& user : Security().Users(Session().Company)) users.append({user, {}});
        return users;
    });
    NewPassword.Hint(QStringLiteral("Leave it blank to keep the current password"));
    Body().Add(table);
    Edits(User);
    User.Company = short(Session().Company);
}

QWidget* frmUsers::MakeRights() {
    auto* box = new QGroupBox(QStringLiteral("Access rights"), this);
    auto* grid = new QGridLayout(box);
    const auto addBox = [&](const QString& name, int row, int column) {
        auto* check = new QCheckBox(box);
        check->setObjectName(name);
        connect(check, &QCheckBox::clicked, this, [this] { SetChanged(); });
        grid->addWidget(check, row, column, column ? Qt::AlignHCenter : Qt::Alignment());
        return check;
    };
    all = addBox(QStringLiteral("chkALL"), 0, 0);
    all->setText(QStringLiteral("&Everything"));
    int column = 0;
    for (const char* kind : {"Add/Edit", "Process", "Reports"})
        grid->addWidget(new QLabel(QString::fromLatin1(kind)), 0, ++column, Qt::AlignHCenter);
    int row = 0;
    for (const AccessModule& module : AccessModules) {
        grid->addWidget(new QLabel(QString::fromLatin1(module.Name)), ++row, 0);
        for (const char* kind = module.Kinds; *kind; ++kind) {
            const QString code = QString::fromLatin1(module.Code) + QLatin1Char(*kind);
            QCheckBox* right =
                addBox(QStringLiteral("chk") + code, row, 1 + int(QByteArray("MPR").indexOf(*kind)));
            right->setAccessibleName(QStringLiteral("%1 %2").arg(QString::fromLatin1(module.Name), code));
            connect(all, &QCheckBox::toggled, right, &QCheckBox::setDisabled);
            rights.append({code, right});
        }
    }
    grid->setColumnStretch(0, 1);
    return box;
}

void frmUsers::ShowRights(const QString& access) {
    all->setChecked(access == u"ALL");
    for (const auto& [code, right] : std::as_const(rights)) right->setChecked(GrantsAccess(access, code));
}

QString frmUsers::ChosenRights() const {
    if (all->isChecked()) return QStringLiteral("ALL");
    QStringList codes;
    for (const auto& [code, right] : rights)
        if (right->isChecked()) codes << code;
    return codes.join(u',');
}

void frmUsers::EnableEntry(bool isOpen) {
    EntryWindow::EnableEntry(isOpen);
    table->setEnabled(isOpen && !IsSystemManager(Name.Text()));
}

bool frmUsers::MayBegin() {
    static const QRegularExpression form(QStringLiteral("^[\\w.-]+$"),
                                         QRegularExpression::UseUnicodePropertiesOption);
    if (form.match(Name.Text()).hasMatch()) return true;
    return Refuse(QStringLiteral("A user name can have only letters and digits, no spaces."));
}

bool frmUsers::OpenEntry() {
    if (!EntryWindow::OpenEntry()) return false;
    User.Company = short(Session().Company);
    NoPassword.SetChecked(IsFound() && User.PasswordHash().isEmpty());
    ShowRights(User.Access());
    return true;
}

bool frmUsers::SaveEntry() {
    if (NewPassword.Text() != Repeated.Text()) {
        return Refuse(QStringLiteral("The passwords differ.  Please type them again."), NewPassword,
                      ExclamationIcon);
    }
    if (NoPassword.IsChecked() && NewPassword.Text().isEmpty()) {
        User.SetPassword({});
    } else if (!NewPassword.Text().isEmpty()) {
        User.SetPassword(NewPassword.Text());
    } else if (User.PasswordHash().isEmpty()) {
        return Refuse(QStringLiteral("Please enter a password."), NewPassword, ExclamationIcon);
    }
    User.Access = ChosenRights();
    return User.Save();
}

bool frmUsers::DeleteEntry() {
    if (IsSystemManager(User.User())) return Refuse(QStringLiteral("The system manager cannot be deleted."));
    if (bool hasConsent = false;
        OthersAtWork().contains(User.User(), Qt::CaseInsensitive) &&
        !HaveStopped({User.User()}, QStringLiteral("User '%1' is logged in.").arg(User.User()), windowTitle(),
                     hasConsent))
        return false;
    return EntryWindow::DeleteEntry();
}

void frmUsers::ClearEntry() {
    EntryWindow::ClearEntry();
    User.Company = short(Session().Company);
    ShowRights({});
}

static const Command users("mnuUsers", [] { OpenWindow<frmUsers>(); });

#pragma once

#include "Company.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include <QTemporaryDir>

// A company with a data folder, where its month archives are made.
template <class Company> class GLBooks : public Company {
protected:
    GLBooks() {
        Session().DataPath = Folder.path();
        Database archiveTemplate(Folder.filePath(QStringLiteral("TWArch.MDB")), Database::Create);
        ArchiveLayout().CreateTables(archiveTemplate);
    }
    void AddAccount(int number, const char* side, Money balance, const char* type = "P", int from = 0) {
        clsGLAccount account;
        account.AddNew();
        account.Account = number;
        account.AccountType = type;
        account.NormalBalance = side;
        account.SubtotalFrom = from;
        account.Balance(0) = balance;
        ASSERT_TRUE(account.Save());
    }
    void Post(const char* source, int account, Money amount, const QDate& date = QDate(2010, 9, 15),
              const QString& description = {}) {
        clsGLPosting posting;
        posting.AddNew();
        posting.Source = source;
        posting.Account = account;
        posting.Amount = amount;
        posting.PostingDate = date;
        posting.Description = description;
        posting.Reference = "20100915 01";
        ASSERT_TRUE(posting.Save());
    }
    static Money Balance(int number, int monthsBack = 0) {
        clsGLAccount account;
        EXPECT_TRUE(account.Read("=", number, 0)) << number;
        return account.Balance(monthsBack)();
    }
    int Archived(const char* file) {
        const QString path = Folder.filePath(QString::fromLatin1(file));
        if (!QFile::exists(path)) return 0;
        Database archive(path);
        return clsGLPosting(archive).RecordCount();
    }
    // Debits less credits over the posting accounts.
    static Money OutOfBalance() {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT sum(iif("Normal Balance" = 'D', 1, -1) * "Current Month") )"
                                       R"(FROM "GL Accounts" WHERE Type = 'P')"))
            .ToMoney();
    }
    // A database error when anything changes the account's row.
    static void Forbid(int account) {
        CompanyDatabase().Execute(QStringLiteral(R"(CREATE TRIGGER Forbidden BEFORE UPDATE ON "GL Accounts" )"
                                                 R"(WHEN old.Account = %1 )"
                                                 R"(BEGIN SELECT RAISE(ABORT, 'Disk fault'); END)")
                                      .arg(account));
    }

    QTemporaryDir Folder;
};
using GLTest = GLBooks<CompanyTest>;

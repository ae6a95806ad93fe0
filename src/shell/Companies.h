#pragma once

#include <QDate>
#include <QString>

// Copies the sample companies 1 and 2 out of the program folder and registers them.
void RegisterSampleCompanies();

struct NewCompany {
    int Number = 0;
    QString Name;
    QString DataFolder;
    int OpenMonth = QDate::currentDate().month();
    int OpenYear = QDate::currentDate().year();
    int FiscalYearEnds = 12;
};
// The functions below give the reason why they failed, or an empty text.
QString CreateCompany(const NewCompany& company);
// Takes the company off the user store and deletes its database and month archives; backups stay. So does what lies in a
// folder that can't be reached, if the user agrees.
QString DeleteCompany(int company);

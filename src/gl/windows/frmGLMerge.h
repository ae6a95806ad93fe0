#pragma once

#include "shared/window/Wizard.h"
#include <QDate>
#include <QListWidget>

// Brings the postings of one month together that lie in several archive files.
class frmGLMerge : public Wizard {
public:
    frmGLMerge();

    QStringList SearchIn; // all drives

protected:
    int Next(int page) override;
    int Back(int page) override;
    void Shown(int page) override;
    bool MayClose() override;

private:
    enum Pages { Introduction, ChooseMonth, ChooseFiles, Confirm, Merged };

    QListWidget* List(const char* name, Form& page);
    QDate Month() const;
    QStringList Files() const;
    int Search();

    QList<QDate> months;
    QListWidget *monthList = nullptr, *found = nullptr;
    QLabel *source = nullptr, *target = nullptr, *renamed = nullptr, *combined = nullptr;
};

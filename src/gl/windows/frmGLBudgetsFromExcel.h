#pragma once

#include "gl/BudgetImport.h"
#include "shared/window/Wizard.h"
#include <QListWidget>

// Takes the budgets of the General Ledger accounts from a spreadsheet.
class frmGLBudgetsFromExcel : public Wizard {
public:
    frmGLBudgetsFromExcel();

protected:
    int Next(int page) override;
    int Back(int page) override;
    void Shown(int page) override;

private:
    enum Pages { ChooseBook, ChooseSheet, Places, Ready };

    void OpenWorkbook();
    int AfterBook();
    bool TakePlaces();
    void Suggest();

    Workbook book;
    BudgetSheet sheet{book, 0, {}, {}, {}};
    bool suggested = false;

    QLabel *path = nullptr, *months = nullptr;
    QListWidget* sheets = nullptr;
    Entry *account = nullptr, *budget = nullptr, *month = nullptr, *year = nullptr;
};

#pragma once

#include "jc/JobEdit.h"
#include "shared/window/EntryWindow.h"

// A job and its cost categories.
class frmJCJob : public EntryWindow {
public:
    frmJCJob();

private:
    bool OpenEntry() override;
    bool SaveEntry() override { return Edit.Save(); }
    bool DeleteEntry() override;
    bool MayCancel() override;
    void CancelEntry() override { Edit.Close(); }
    void ClearEntry() override;
    void EnableEntry(bool isOpen) override;

    void MakeFields();
    void MakeCategoryButtons();
    void SetUpCategories();
    EntryGrid::RowCheck CheckCategory();
    bool MayDeleteCategories(const QList<int>& rows);
    QString Pick();
    void ShowTotal();
    void EnableButtons();
    void ShowInformation();
    void ShowCosts();
    void SetAllComplete();

    JobEdit Edit;
    clsJCJob& Job = Edit.Job;
    clsJCCategory& Row = Edit.Category;

    Entry& Number = Body().Code("fldJob0", "Job Number");
    Entry& Name = Body().Beside().Text("fldJob1", "Job Name", &Job.Name);
    QPushButton *btnInformation, *btnCosts, *btnComplete;
    EntryGrid& Categories = (MakeFields(), Body().Grid("lstCat", 10));
    GridColumn& Category = Categories.Code("Category", &Row.Category);
    GridColumn& CategoryName = Categories.Text("Name", &Row.Name);
    GridColumn& Budget = Categories.Amount("Budget", &Row.Budget);
    GridColumn& Start = Categories.Date("Start date", &Row.StartDate);
    GridColumn& Finish = Categories.Date("Finish date", &Row.FinishDate);
    GridColumn& Complete = Categories.Percent("% Apprvd");
    GridColumn& Vendor = Categories.Code("Vendor", &Row.Vendor);
    GridColumn& Account = Categories.Account("GL Account", &Row.Account);
    GridColumn& Actual = Categories.Amount("Actual", &Row.Actual);
    Entry& TotalBudget = (MakeCategoryButtons(), Body().Beside().Total("txtTotalBudget", "Total budget"));
    Entry& TotalCosts = Body().Beside().Total("txtTotalCosts", "Total costs");
};

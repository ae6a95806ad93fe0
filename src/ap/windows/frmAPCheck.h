#pragma once

#include "ap/APCheckRun.h"
#include "ap/windows/PostingAccounts.h"
#include "shared/window/Window.h"

class QLabel;
class QTreeWidget;
class QTreeWidgetItem;

// Pays the unpaid invoices that the user marks, with one check for each vendor.
class frmAPCheck : public Window {
public:
    frmAPCheck();
    bool IsFinished() const { return finished; } // its checks are written: it only shows them

private:
    void LoadInvoices();
    void ListAnew(); // and keeps what is marked
    void ShowAmounts();
    void ShowRequirement();
    void ShowWarning();
    void ChangeRows(const std::function<void()>& change);
    void SetAction(QTreeWidgetItem* row, APCheckRun::Actions action);
    void NextAction(QTreeWidgetItem* row);
    void PayAll();
    void PlacePayAll();
    QList<int> Marked(APCheckRun::Actions action) const; // rows
    bool IsChanged(int row) const;                       // its action
    Money AmountOf(int row) const;

    QString GiveUpQuestion() override;
    bool HoldsEntry() override { return finished || Window::HoldsEntry(); }
    bool CheckNumberLeft();
    bool Validate();
    bool CheckTotals();
    bool CheckLines();
    bool MayDelete(); // asks
    void Process();
    void Finish(const APCheckRun& run);

    APCheckFilter filter;
    QList<APUnpaidInvoice> invoices; // as the list shows them
    bool reuseVoided = false, finished = false;

    PostingAccounts Accounts{*this, Body().Column()};
    Form& Numbers = Body().Beside().Column();
    Entry& Date = Numbers.Date("fldDate", "&Processing date").IfBlank(ProcessingDate);
    Entry& NextCheck = Numbers.Number("fldNextCheck", "&Next check number").Size(9);
    QLabel* Warning = Body().Warning("lblWarning");
    QTreeWidget* list;
    QLabel* waiting;
    Entry* requirement; // of cash
    QPushButton *btnPayAll, *btnOK, *btnCancel;
};

#pragma once

#include "jc/JobEdit.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"
#include <QPushButton>

// The costs of one category of the job that is open.
class frmJCDetail : public Window {
public:
    frmJCDetail(JobEdit& job, const QString& category);

private:
    void SetUpColumns();
    void SetUpRows();
    EntryGrid::RowCheck CheckRow();
    bool MayDelete(const QList<int>& rows);
    bool Refuse(const GridColumn& column, const char* message); // false
    void ShowPayments();
    void UserChanged() override { btnSave->setEnabled(true); }
    QString GiveUpQuestion() override {
        return btnSave->isEnabled() ? QStringLiteral("Discard your changes?") : QString();
    }

    DetailEdit Edit;
    clsJCDetail& Detail = Edit.Detail;
    EntryGrid& Details = Body().Grid("lstDetail", 14);
    GridColumn& Class = Details.Code("Class", &Detail.Class);
    GridColumn& Vendor = Details.Code("Vendor", &Detail.Vendor);
    GridColumn& Name = Details.Text("Name", &Detail.Name);
    GridColumn& Invoice = Details.Code("Invoice", &Detail.Invoice).InvoiceNumber();
    GridColumn& Date = Details.Date("Date", &Detail.InvoiceDate);
    GridColumn& Processed = Details.Date("Processing date", &Detail.ProcessingDate);
    GridColumn& Amount = Details.Amount("Amount", &Detail.Amount);
    GridColumn& Billed = Details.YesOrNo("Billed?", &Detail.Billed);
    GridColumn& Hours = Details.Decimal("Hours", &Detail.Hours);
    GridColumn& Payments = Details.Amount("Payments");
    GridColumn& Posted = Details.YesOrNo("ReadOnly");
    QPushButton* btnSave;
};

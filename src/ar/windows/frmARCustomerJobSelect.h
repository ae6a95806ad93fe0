#pragma once

#include "shared/window/FormParts.h"
#include "shared/window/ReportWindow.h"

// Chooses the customers, jobs or invoices that a receivables report includes, by moving them from one list to
// another. Where nothing was moved, those count that the user has selected.
class frmARCustomerJobSelect : public Window {
public:
    enum Kinds { Customers, Jobs, Invoices };
    // The range list tells what is chosen already; of invoices "kept" does, as customer and number. Without any, the
    // newest of these customers is proposed.
    frmARCustomerJobSelect(Kinds kind, const QString& list, const QStringList& kept = {},
                           const QString& customers = {});

    QStringList Chosen() const {
        const QStringList moved = Lists.Chosen();
        return moved.isEmpty() ? Lists.Highlighted() : moved;
    }
    // "A-C,E"; "" for none or all. Of invoices all are a choice too: some are printed only then.
    QString RangeList() const;

private:
    void Find();
    bool TakeTyped();

    Kinds kind;
    CodeList all;
    QString newest;
    bool hasMoved = false; // the user, since it was opened
    Entry* Number = nullptr; // of an invoice
    TwoLists Lists;
};

// A report window with buttons that open it.
class ARReportWindow : public ReportWindow {
protected:
    explicit ARReportWindow(const QString& caption);
    static RangeButton& CustomersOf(Form& form);
    static RangeButton& JobsOf(Form& form);
};

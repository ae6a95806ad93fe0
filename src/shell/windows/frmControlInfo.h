/*
 * Declares a window that holds one clsControlInfo record, Information, and builds its entries over
 * several pages. Account and Month take their field by writable reference, so they can bind an
 * entry straight to the record.
 */
#pragma once

#include "shared/clsControlInfo.h"
#include "shared/window/Window.h"

// Edits the company's control information.
class frmControlInfo : public Window {
public:
    frmControlInfo();

private:
    void CompanyPage(Form& page);
    void LedgerPage(Form& page);
    void PayablesPage(Form& page);
    void ReceivablesPage(Form& page);
    void PayrollPage(Form& page);
    void PayrollAccountsPage(Form& page);
    void EmployerTaxes(Form& frame);
    void PurchaseOrderPage(Form& page);
    void BillingPage(Form& page);
    void FilesPage(Form& page);

    Entry& Account(Form& form, const QString& label, Field<int>& field);
    Entry& Month(Form& form, const char* name, const QString& label, Field<short>& field);
    // Takes its fields as const, so it can show a number and a date but not change them.
    void Batch(Form& form, const QString& label, const Field<short>& number, const Field<QDate>& date);
    void EnablePONumbering();
    bool Save();
    bool IsUsable(Entry& folder);
    bool MayLeaveArchives();
    bool MayChangePurchasingYear();

    clsControlInfo Information;
    QString FirstOfJob; // as typed: the record holds no more than its kind of number
    // These have no value until set, so none may be used earlier.
    Entry *SystemDate, *OpenMonth, *OpenYear, *PurchasingYear, *SalesYear, *PeriodEnd, *NumberPOs, *POBase,
        *PONext, *POJobPlace, *POJobFirst, *ArchivePath, *XMLPath, *BackupPath;
};

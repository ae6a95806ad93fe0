#pragma once

#include "gl/GLJournal.h"
#include "gl/clsGLAccount.h"
#include "shared/window/EntryWindow.h"
#include <optional>

// Journal entries, one posting after another, with the proof of this session.
class frmGLJournal : public EntryWindow {
public:
    frmGLJournal();

private:
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void CancelEntry() override;
    void ClearEntry() override;
    void EnableEntry(bool isOpen) override;
    bool MayClose() override;
    bool IsAtRest() override { return Journal.Proof().IsZero() && EntryWindow::IsAtRest(); }
    bool HoldsEntry() override;
    void DateMoved(const QDate& former) override;

    void SetUpJobFields();
    QString SignedText(const QString& typed);
    Money OnNormalSide(Money debit) const;
    void ShowAccount();
    void ShowBalances();
    void ShowProof();
    bool CheckJob();
    bool CheckCategory();
    void Change();
    Entry& Field(JournalField field);

    GeneralJournal Journal;
    clsGLPosting& Posting = Journal.Posting;
    clsGLAccount Known;              // the account typed; 0: none
    std::optional<Money> typedDebit; // the amount, typed with its side; a credit is negative

    Entry& Date = Body().Date("fldDate", "Date", &Posting.PostingDate);
    Entry& Account = Body().Account("fldAccount", "Account", &Posting.Account);
    Entry& Contra = Body().Beside().Display("txtContra", {});
    Entry& Amount = Body().Amount("fldAmount", "Amount", &Posting.Amount);
    Entry& Posted = Body().Beside().Total("txtPosted", "Posted balance");
    Entry& After = Body().Beside().Total("txtAfter", "After this entry");
    Entry& Description = Body().Text("fldDescription", "Description", &Posting.Description);
    Entry& Reference = Body().Text("fldReference", "Reference", &Posting.Reference);

    Form& JobFrame = Body().Frame("For concurrent Job Cost posting (optional)");
    Entry& Job = JobFrame.Code("fldJob", "Job", &Posting.Job);
    Entry& Category = JobFrame.Code("fldCategory", "Category", &Posting.Category);
    Entry& Class = JobFrame.Choice(
        "cboClass", "Class", {"Labor", "Material", "Subcontract", "Equipment", "Change Order", "Other"});
    Entry& Vendor = JobFrame.Code("fldVendor", "Vendor", &Posting.Vendor);
    Entry& Invoice = JobFrame.Code("fldInvoice", "Invoice", &Posting.Invoice).InvoiceNumber();

    Form& SessionFrame = Body().Frame("This Session");
    Entry& Debits = SessionFrame.Total("txtDebits", "Debit total");
    Entry& Credits = SessionFrame.Beside().Total("txtCredits", "Credit total");
    Entry& Proof = SessionFrame.Beside().Total("txtProof", "Proof");

    QPushButton* btnChange;
};

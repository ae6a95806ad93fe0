#include "jc/windows/frmJCDetail.h"

#include "jc/JCLibrary.h"
#include "jc/windows/frmJCPayment.h"
#include "shared/window/Follow.h"
#include "shared/window/Selection.h"
#include <QPushButton>

frmJCDetail::frmJCDetail(JobEdit& job, const QString& category) : Window({}), Edit(job, category) {
    setWindowTitle(Edit.Caption());
    SetUpColumns();
    SetUpRows();
    Button("btnPayments", QStringLiteral("&Payment Information"), [this] { ShowPayments(); });
    btnSave = Button("btnSave", QStringLiteral("Save"), [this] {
        if (!Details.CommitRow()) return;
        Edit.Save();
        Done();
    });
    btnSave->setEnabled(false);
    SetDefault(btnSave);
    ExitButton("btnCancel", QStringLiteral("Cancel"));
}

void frmJCDetail::SetUpColumns() {
    const auto mayChange = [this] { return Edit.MayChangeKey(Details.CurrentId()); };
    Class.Letters(CostClassLetters).List(Codes::Classes).MayEdit(mayChange);
    const QString anyWord =
        QStringLiteral("For costs without a vendor, such as the crew's own wages, any word will do");
    Vendor.List(Codes::Vendors, {}, QStringLiteral("There are no vendors in Accounts Payable."))
        .MayEdit(mayChange)
        .Hint(anyWord)
        .Corrected([this](const QString& former) {
            if (const QString name = NameOf(Codes::Vendors, Vendor.Text()); !name.isEmpty())
                Follow(Name, NameOf(Codes::Vendors, former), name);
        });
    Name.Stretch().MayEdit(mayChange);
    Invoice.MayEdit(mayChange).Hint(anyWord).Corrected([this](const QString& former) {
        for (GridColumn* date : {&Date, &Processed}) // the mouse may pass them over
            if (former.isEmpty() && date->IsBlank()) date->SetText(ProcessingDate());
    });
    Date.Default(ProcessingDate);
    Processed.Default(ProcessingDate);
    Billed.Default([] { return QStringLiteral("No"); });
    Payments.Bind([this] { return Detail.TotalPayments().ToText(); }, {}).Button([this] { ShowPayments(); });
    Posted.Bind([this] { return Detail.ReadOnly() ? Detail.ReadOnly.Text() : QString(); }, {}).Skip();
}

void frmJCDetail::SetUpRows() {
    GridRows rows = RecordRows(Detail, [this] { return Edit.FirstDetail(); });
    rows.Save = [this](Record&, Bookmark row) { return Edit.Store(row); };
    rows.Remove = [this](Bookmark row) { return Edit.Remove(row); };
    Details.CheckRow = [this] { return CheckRow(); };
    Details.Deleting = [this](const QList<int>& chosen) { return MayDelete(chosen); };
    Details.Show(rows);
}

bool frmJCDetail::Refuse(const GridColumn& column, const char* message) {
    Message(QString::fromLatin1(message));
    Details.GoTo(column);
    return false;
}

EntryGrid::RowCheck frmJCDetail::CheckRow() {
    if (Class.IsBlank() && Vendor.IsBlank() && Invoice.IsBlank()) return EntryGrid::Drop;
    const bool isFilled = Class.IsBlank()     ? Refuse(Class, "Please fill in the class")
                          : Vendor.IsBlank()  ? Refuse(Vendor, "Please fill in the vendor")
                          : Invoice.IsBlank() ? Refuse(Invoice, "Please fill in the invoice number")
                                              : true;
    return isFilled ? EntryGrid::Store : EntryGrid::Refuse;
}

bool frmJCDetail::MayDelete(const QList<int>& rows) {
    for (int row : rows)
        if (!Edit.MayDelete(Details.IdOf(row))) return false;
    return AppMsgBox(
               rows.size() == 1
                   ? QStringLiteral("Delete this cost record and its payments?")
                   : QStringLiteral("Delete these %1 cost records and their payments?").arg(rows.size()),
               YesNo | QuestionIcon) == AnswerYes;
}

void frmJCDetail::ShowPayments() {
    const bool isPayable = Class.IsBlank()     ? Refuse(Class, "Please fill in the class.")
                           : Vendor.IsBlank()  ? Refuse(Vendor, "Please fill in the vendor code.")
                           : Invoice.IsBlank() ? Refuse(Invoice, "Please fill in the invoice number.")
                           : Amount.Amount().IsZero()
                               ? Refuse(Amount, "Please fill in a non-zero invoice amount.")
                               : true;
    if (!isPayable || !Details.CommitRow()) return;
    if (frmJCPayment(Edit, Details.CurrentId()).Run()) UserChanged();
    Details.Reload();
    Details.FocusHere();
}

#include "jc/windows/frmJCPayment.h"

#include <QPushButton>

frmJCPayment::frmJCPayment(DetailEdit& details, Bookmark detail)
    : Window(QStringLiteral("Payments")), Edit(details, detail) {
    Check.MayEdit([this] { return Edit.MayChangeCheck(Payments.CurrentId()); });
    Payments.YesOrNo(QStringLiteral("Read Only"))
        .Bind([this] { return Edit.Payment.ReadOnly() ? Edit.Payment.ReadOnly.Text() : QString(); }, {})
        .Skip();
    Amount.Stretch();
    btnOK = OKAndCancel([this] { return Payments.CommitRow() && Edit.Save(); });
    btnOK->setEnabled(false);

    GridRows rows = RecordRows(Edit.Payment, [this] { return Edit.FirstPayment(); });
    rows.Save = [this](Record&, Bookmark row) { return Edit.Store(row); };
    rows.Remove = [this](Bookmark row) { return Edit.Remove(row); };
    Payments.CheckRow = [this] { return CheckRow(); };
    Payments.Deleting = [this](const QList<int>& rows) { return MayDelete(rows); };
    Payments.Show(rows);
}

EntryGrid::RowCheck frmJCPayment::CheckRow() {
    const bool hasCheck = Check.Number() != 0, hasAmount = !Amount.Amount().IsZero();
    if (hasCheck && hasAmount) return EntryGrid::Store;
    if (!hasCheck && !hasAmount) return EntryGrid::Drop;
    Message(QStringLiteral("You must fill in both the check number and amount before leaving the line"));
    Payments.GoTo(hasCheck ? Amount : Check);
    return EntryGrid::Refuse;
}

bool frmJCPayment::MayDelete(const QList<int>& rows) {
    for (int row : rows)
        if (!Edit.MayDelete(Payments.IdOf(row))) return false;
    const QString question =
        rows.size() > 1 ? QStringLiteral("Delete selected checks between %1 and %2?")
                              .arg(Payments.TextOf(rows.first(), Check), Payments.TextOf(rows.last(), Check))
                        : QStringLiteral("Delete check %1?").arg(Payments.TextOf(rows.first(), Check));
    return AppMsgBox(question, YesNo | QuestionIcon, QStringLiteral("Delete Payment")) == AnswerYes;
}

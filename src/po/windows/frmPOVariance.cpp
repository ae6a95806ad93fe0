#include "po/POMessages.h"
#include "po/clsPORemarks.h"
#include "po/windows/frmPOAddVarcode.h"
#include "shared/window/MainWindow.h"
#include "shell/windows/Shell.h"
#include <QPushButton>

namespace {

// Why orders vary from what was planned, and what came of it.
class frmPOVariance : public Window {
public:
    frmPOVariance() : Window(QStringLiteral("Purchase Order: Variance")) {
        RefusalTitle = POTitle;
        for (GridColumn* shown : {&Number, &Vendor, &Description, &Amount}) shown->Skip().ReadOnly();
        Lines.setMinimumWidth(fontMetrics().averageCharWidth() * 110);
        Lines.MayAdd = Lines.MayDelete = false;
        Reason.List(Codes::Reasons).Check([this] { return CheckCode(Reason, clsPORemarks::VarianceReason); });
        Resolution.List(Codes::Resolutions).Check([this] {
            return CheckCode(Resolution, clsPORemarks::VarianceResolution);
        });
        btnSave = Button("btnSave", QStringLiteral("&Save"), [this] {
            if (!Save()) return;
            changed = false;
            Close();
        });
        btnCancel = Button("btnCancel", QStringLiteral("&Cancel"), [this] { ShowVariances(); });
        ExitButton("btnExit", QStringLiteral("E&xit"));
        ShowVariances();
    }

private:
    bool CheckCode(GridColumn& column, int type) {
        if (column.IsBlank()) return Refuse(QStringLiteral("Reason or Resolution code cannot be Null."));
        if (CheckVarianceCode(column, type, Added)) return true;
        return Refuse(QStringLiteral("Invalid Reason or Resolution code."));
    }
    void ShowVariances() {
        Added.Clear();
        Groups = VarianceGroups();
        QList<QStringList> rows;
        for (const VarianceGroup& group : std::as_const(Groups))
            rows << QStringList{group.Number, group.Vendor,     group.Description,
                                group.Reason, group.Resolution, group.Amount.ToText()};
        Lines.SetRows(rows);
        SetChanged(false);
        Lines.FocusHere();
    }
    void SetChanged(bool isChanged) {
        changed = isChanged;
        btnSave->setEnabled(changed);
        btnCancel->setEnabled(changed);
    }
    void UserChanged() override { SetChanged(true); }
    // Only what was changed here: others may be at the same lines.
    bool Save() {
        if (!Lines.CommitRow()) return false;
        if (!SupervisorOverride()) {
            ShowVariances();
            return false;
        }
        QList<VarianceGroup> edited;
        const QList<QStringList> rows = Lines.Rows();
        for (qsizetype i = 0; i < rows.size(); ++i) {
            VarianceGroup group = Groups[i];
            group.Reason = rows[i][Reason.Index()];
            group.Resolution = rows[i][Resolution.Index()];
            if (group.Reason != Groups[i].Reason || group.Resolution != Groups[i].Resolution) edited << group;
        }
        return SaveVarianceCodes(edited, Added);
    }
    bool MayClose() override {
        if (!changed) return true;
        const int answer =
            AppMsgBox(QStringLiteral("Do you wish to save changes?"), YesNoCancel | QuestionIcon, POTitle);
        return MayLeave(answer, [this] { return Save(); });
    }

    QList<VarianceGroup> Groups;
    RemarkCodes Added;
    bool changed = false;
    EntryGrid& Lines = Body().Grid("gridVariances", 12);
    GridColumn& Number = Lines.Code("PO#", {}, 10);
    GridColumn& Vendor = Lines.Code("Vendor");
    GridColumn& Description = Lines.Text("Description");
    GridColumn& Reason = Lines.Code("Reason");
    GridColumn& Resolution = Lines.Code("Resolution");
    GridColumn& Amount = Lines.Amount("Var. Amount");
    QPushButton *btnSave, *btnCancel;
};

const Command variances("mnuPOVariance", [] {
    if (VarianceGroups().isEmpty())
        Say(QStringLiteral("There is no Variance PO in database."));
    else
        OpenWindow<frmPOVariance>();
});

} // namespace

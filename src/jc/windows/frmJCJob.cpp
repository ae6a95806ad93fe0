#include "jc/windows/frmJCJob.h"

#include "jc/JCLibrary.h"
#include "jc/JobUse.h"
#include "jc/windows/frmJCDetail.h"
#include "jc/windows/frmJobInfo.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/Selection.h"
#include "shell/windows/Shell.h"
#include <QPushButton>

frmJCJob::frmJCJob() : EntryWindow(QStringLiteral("Job & Categories")) {
    NewKeyMayChange = true;
    Number.Key().Hint("Enter the job number, F2 for pick list").Pick([this] { return Pick(); });
    SetUpCategories();
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator);
}

void frmJCJob::MakeFields() {
    Form& markups = Body().Frame(QStringLiteral("Markups"));
    for (int i = 0; i < Job.Markup.Count(); ++i) {
        const QByteArray name = "fldJob" + QByteArray::number(i + 2);
        (i % 3 ? markups.Beside() : markups)
            .Percent(name.constData(), CostClassName(CostClassLetters.mid(i, 1)), &Job.Markup[i]);
    }
    Form& amounts = Body().Beside().Column();
    amounts.Amount("fldJob8", QStringLiteral("Contract amount"), &Job.ContractAmount);
    amounts.Amount("fldJob9", QStringLiteral("Amount billed from T&&M"), &Job.BilledFromTM);
    btnInformation = amounts.Button("btnInformation", QStringLiteral("Additional &Job Information"),
                                    [this] { ShowInformation(); });
    Form* user = nullptr;
    for (int i = 0; i < 3; ++i) {
        const QString label = ControlInfo().JCName[i]();
        if (label.trimmed().isEmpty()) continue;
        if (!user) user = &Body().Beside().Column();
        user->UserDefined(("fldJob" + QByteArray::number(i + 10)).constData(), label,
                          ControlInfo().JCType[i](), &Job.UserDefined[i])
            .Characters(24);
    }
}

void frmJCJob::MakeCategoryButtons() {
    btnCosts = Body().Button("btnCosts", QStringLiteral("&View Category Costs"), [this] { ShowCosts(); });
    btnComplete = Body().Beside().Button("btnComplete", QStringLiteral("Set &100% Complete"),
                                         [this] { SetAllComplete(); });
}

void frmJCJob::SetUpCategories() {
    // Costs lie under the number of a category, so it stays once it is stored.
    Category.Skip([this] { return Categories.CurrentId() != 0; }).Check([this] {
        EnableButtons();
        if (Category.IsBlank()) return true;
        const std::optional<Money> costs = Edit.CostsUnder(Category.Text(), Categories.CurrentId());
        if (costs) Actual.SetAmount(*costs);
        return costs.has_value();
    });
    Budget.Check([this] {
        TotalBudget.SetAmount(Edit.TotalBudget(Categories.CurrentId(), Budget.Amount()));
        return true;
    });
    Complete.Bind([this] { return QString::number(Row.PercentComplete() * 100); },
                  [this](const QString& text) { Row.PercentComplete = TextToDouble(text) / 100; });
    Vendor.List(Codes::Vendors);
    Account.Hint("For reference only.  Costs default to the job's account, its \"Default GL\"");
    Actual.Skip();
    Categories.CheckRow = [this] { return CheckCategory(); };
    Categories.Deleting = [this](const QList<int>& rows) { return MayDeleteCategories(rows); };
    Categories.RowEntered = [this] { EnableButtons(); };
    Categories.RowsChanged = [this] { ShowTotal(); };
    Categories.DoubleClicked = [this] { ShowCosts(); };
}

QString frmJCJob::Pick() {
    if (clsJCJob().RecordCount() > 0) return clsPick().PickJob();
    Message(QStringLiteral("There are no jobs to pick from."));
    return {};
}

// Opening and leaving a job

bool frmJCJob::OpenEntry() {
    // Another number for a new job keeps what was entered, but that of another job would drop it.
    if (IsChanged() && clsJCJob().Read("=", Number.Text()) &&
        Message(CancelQuestion, YesNo | QuestionIcon) != AnswerYes)
        return false;
    QString reason;
    if (!Edit.Open(Number.Text(), &reason)) {
        if (!reason.isEmpty()) Message(reason);
        return false;
    }
    SetFound(!Edit.IsNew());
    ShowFields();
    GridRows rows = RecordRows(Row, [this] { return Edit.FirstCategory(); });
    rows.Save = [this](Record&, Bookmark row) { return Edit.StoreCategory(row); };
    rows.Remove = [this](Bookmark row) { return Edit.RemoveCategory(row); };
    Categories.Show(rows);
    ShowTotal();
    return true;
}

void frmJCJob::ClearEntry() {
    Edit.Close();
    EntryWindow::ClearEntry();
    ShowTotal();
}

void frmJCJob::EnableEntry(bool isOpen) {
    EntryWindow::EnableEntry(isOpen);
    btnInformation->setEnabled(isOpen);
    EnableButtons();
}

bool frmJCJob::MayCancel() {
    return !Edit.ChangesInDetail ||
           Message(
               QStringLiteral("Changes were made to cost detail information for this job.\nCancelling will "
                              "remove those changes as well.\n\nDo you still want to cancel?"),
               YesNo | QuestionIcon) == AnswerYes;
}

bool frmJCJob::DeleteEntry() {
    const QString question =
        QStringLiteral("Delete Job %1, \"%2\" and its categories?").arg(Job.Job().trimmed(), Job.Name()) +
        JobUse(Job.Job());
    if (!::AskCarefully(question, QStringLiteral("Delete Job")) || !SupervisorOverride() || !Edit.Delete())
        return false;
    Message(QStringLiteral("Job deleted"));
    return true;
}

void frmJCJob::ShowTotal() {
    TotalBudget.SetAmount(Edit.TotalBudget());
    TotalCosts.SetAmount(Edit.TotalCosts());
    EnableButtons();
}

void frmJCJob::EnableButtons() {
    btnCosts->setEnabled(IsOpen() && !Category.IsBlank());
    btnComplete->setEnabled(IsOpen() && Categories.RowCount() > 0);
}

// Categories

EntryGrid::RowCheck frmJCJob::CheckCategory() {
    if (Category.IsBlank()) {
        const QString question =
            QStringLiteral("You must enter a category number before leaving the line.\nEnter a "
                           "category number now?");
        if (Message(question, YesNo | QuestionIcon) != AnswerYes) return EntryGrid::Drop;
        Categories.GoTo(Category);
        return EntryGrid::Refuse;
    }
    const QString problem = CategoryDatesProblem(Start.Date(), Finish.Date());
    if (problem.isEmpty()) return EntryGrid::Store;
    Message(problem);
    Categories.GoTo(Start.IsBlank() ? Start : Finish);
    return EntryGrid::Refuse;
}

bool frmJCJob::MayDeleteCategories(const QList<int>& rows) {
    const QString first = Categories.TextOf(rows.first(), Category).trimmed();
    QString question =
        rows.size() > 1
            ? QStringLiteral("Delete selected categories between %1 and %2 and their detail and payments?")
                  .arg(first, Categories.TextOf(rows.last(), Category).trimmed())
            : QStringLiteral("Delete category %1, \"%2\" and its detail and payments?")
                  .arg(first, Categories.TextOf(rows.first(), CategoryName));
    for (int row : rows) question += JobUse(Job.Job(), Categories.TextOf(row, Category));
    return AppMsgBox(question, YesNo | QuestionIcon, QStringLiteral("Delete Category")) == AnswerYes &&
           SupervisorOverride();
}

void frmJCJob::ShowInformation() {
    if (!Categories.CommitRow() || !frmJobInfo(Edit).Run()) return;
    Categories.Reload();
    SetChanged();
}

void frmJCJob::ShowCosts() {
    if (Category.IsBlank() || !Categories.CommitRow()) return;
    if (frmJCDetail(Edit, Category.Text()).Run()) SetChanged();
    ShowFields();
    Categories.Reload();
    ShowTotal();
    Categories.FocusHere();
}

void frmJCJob::SetAllComplete() {
    if (!Categories.CommitRow()) return;
    // The keys lead here from the last row.
    if (!AskCarefully(QStringLiteral("Set all categories to 100% complete?")) || !Edit.SetAllComplete())
        return;
    Categories.Reload();
    SetChanged();
}

static const Command jobs("mnuJCJobs", [] { OpenWindow<frmJCJob>(); });
static const Command refresh(
    "mnuJCRefreshTotals",
    [] {
        return AppMsgBox(QStringLiteral("Ready to refresh category totals?"), YesNo | QuestionIcon,
                         QStringLiteral("Refresh JC Category Totals")) == AnswerYes;
    },
    [] { RefreshCategoryTotals(true); });

#include "jc/windows/JobColumns.h"

#include "gl/windows/PostingCheck.h"
#include "jc/JCLibrary.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "jc/windows/QuickAdd.h"
#include "shared/window/Follow.h"
#include "shared/window/Selection.h"

namespace {

bool HasCategory(const JobColumns& columns) {
    return clsJCCategory().Read("=", columns.Job.Text(), columns.Category.Text());
}

void EmptyFrom(const JobColumns& columns, GridColumn& first) {
    if (&first == &columns.Category) columns.Category.SetText({});
    if (columns.Class) columns.Class->SetText({});
}

bool CheckJob(const JobColumns& columns) {
    const QString job = columns.Job.Text();
    const bool isKnown =
        job.isEmpty() || clsJCJob().Read("=", job) || (frmAddJob(job).Run() && clsJCJob().Read("=", job));
    const bool isOther = columns.NewJobEmptiesCategory && job != columns.Job.OldText();
    if (isKnown && !columns.Category.IsBlank() && (isOther || !HasCategory(columns)))
        EmptyFrom(columns, columns.Category);
    return isKnown;
}

bool CheckCategory(const JobColumns& columns) {
    const bool isKnown =
        !columns.Category.IsBlank() &&
        (HasCategory(columns) ||
         (frmAddCat(columns.Job.Text(), columns.Category.Text()).Run() && HasCategory(columns)));
    if (!isKnown && columns.Class) columns.Class->SetText({});
    return isKnown || columns.Category.IsBlank();
}

bool CheckAccount(const JobColumns& columns) {
    const QString problem = PostingRefusal(columns.Account, columns.NotPosting);
    if (!problem.isEmpty()) AppMsgBox(problem, InformationIcon, columns.Title);
    return problem.isEmpty();
}

QString AccountOfJob(const QString& number) {
    clsJCJob job;
    return !number.isEmpty() && job.Read("=", number) && job.Account() ? job.Account.Text() : QString();
}

} // namespace

void SetUpJobColumns(const JobColumns& columns) {
    const auto ofJob = [columns] {
        CodeContext context;
        context.Job = columns.Job.Text();
        return context;
    };
    columns.Job.As(FormatJobNumber)
        .List(Codes::Jobs)
        .Tip([columns] { return NameOf(Codes::Jobs, columns.Job.Text()); })
        .Check([columns] { return CheckJob(columns); })
        .Corrected([columns](const QString& former) {
            const QString account = AccountOfJob(columns.Job.Text());
            if (!account.isEmpty() && !columns.Account.IsBlank())
                Follow(columns.Account, AccountOfJob(former), account);
        });
    columns.Category.As(FormatJobNumber)
        .List(Codes::Categories, ofJob)
        .Tip([columns, ofJob] { return NameOf(Codes::Categories, columns.Category.Text(), ofJob()); })
        .Skip([columns] { return columns.Job.IsBlank(); })
        .Check([columns] { return CheckCategory(columns); });
    if (columns.Class)
        columns.Class->Letters(CostClassLetters)
            .List(Codes::Classes)
            .Skip([columns] { return columns.Category.IsBlank(); })
            .Default(columns.NewClass);
    columns.Account.Default([columns] { return AccountOfJob(columns.Job.Text()); }).Check([columns] {
        return CheckAccount(columns);
    });
    if (columns.Description)
        columns.Description->Shows([columns] { return NameOf(Codes::Accounts, columns.Account.Text()); });
}

bool LinesAreOnFile(EntryGrid& lines, const GridColumn& job, const GridColumn& category, const Rows& stored) {
    for (int row = 0; row < lines.RowCount(); ++row) {
        const QString ofJob = FormatJobNumber(lines.TextOf(row, job)),
                      number = FormatJobNumber(lines.TextOf(row, category));
        const bool isStored = std::any_of(stored.begin(), stored.end(), [&](const Values& line) {
            return line[0].ToText() == ofJob && line[1].ToText() == number;
        });
        if (isStored || AreOnFile(ofJob, number)) continue;
        lines.GoTo(clsJCJob().Read("=", ofJob) ? category : job, row);
        return false;
    }
    return true;
}

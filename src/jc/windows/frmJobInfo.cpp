#include "jc/windows/frmJobInfo.h"

#include "gl/windows/PostingCheck.h"
#include "jc/clsJCProject.h"
#include "jc/windows/QuickAdd.h"
#include "shared/clsControlInfo.h"
#include "shared/window/Selection.h"
#include <QPushButton>

namespace {

constexpr int FirstUserField = 3; // those before stand in the jobs window

QByteArray FieldName(int number) {
    return "fldJob" + QByteArray::number(number);
}

void MakeCity(Form& form, int number, Field<QString>& city, Field<QString>& state, Field<QString>& zip) {
    form.Text(FieldName(number).constData(), QStringLiteral("City"), &city).Characters(18);
    form.Beside()
        .Text(FieldName(number + 1).constData(), QStringLiteral("St"), &state)
        .Keys(KeyFilter::UpperCode);
    form.Beside().Text(FieldName(number + 2).constData(), QStringLiteral("Zip"), &zip).Characters(10);
}

void MakeContact(Form& form, int number, Field<QString>& contact, Field<QString>& phone) {
    form.Text(FieldName(number).constData(), QStringLiteral("Contact"), &contact);
    form.Text(FieldName(number + 1).constData(), QStringLiteral("Phone"), &phone).Keys(KeyFilter::Digits);
}

} // namespace

frmJobInfo::frmJobInfo(JobEdit& edited) : Window({}), Edit(edited), Job(edited.Job.DataFile()) {
    Job.Assign(Edit.Job);
    setWindowTitle(QStringLiteral("Job %1, %2").arg(Job.Job().trimmed(), Job.Name()));
    const QStringList methods{QStringLiteral("Percent Complete"), QStringLiteral("Completed contract")};
    Method.Bind([this, methods] { return methods[Job.PercentComplete() ? 0 : 1]; },
                [this, methods](const QString& chosen) { Job.PercentComplete = chosen == methods[0]; });
    Project.List(Codes::Projects).ShowName().Check([this] { return CheckProject(); });
    const std::function<bool()> mayPost = PostingCheck(
        *this, Account, "%1 is not a valid account.\nPlease choose from the list or leave it blank.");
    Account.Check(mayPost);
    ShowFields();

    QPushButton* user = Button("btnUser", QStringLiteral("&User Defined Fields"), [this] {
        if (frmJCUser(Job).Run()) UserChanged();
    });
    user->setEnabled(frmJCUser::HasFields());
    OKAndCancel([this, mayPost] {
        if (!mayPost()) { // it may have been removed since
            Account.Focus();
            return false;
        }
        Edit.Job.Assign(Job);
        Edit.SaveInformation();
        return true;
    });
}

Form& frmJobInfo::MakePeople() {
    Form& site = Body().Frame(QStringLiteral("Site"));
    site.Text("fldJob0", QStringLiteral("Address"), &Job.Address1);
    site.Text("fldJob1", QStringLiteral(" "), &Job.Address2);
    MakeCity(site, 2, Job.City, Job.State, Job.Zip);
    site.Text("fldJob5", QStringLiteral("County"), &Job.County);
    site.Text("fldJob6", QStringLiteral("Block #"), &Job.Block).Characters(12);
    site.Beside().Text("fldJob7", QStringLiteral("Lot #"), &Job.Lot).Characters(12);
    MakeContact(site, 8, Job.Contact, Job.Phone);

    Form& purchaser = Body().Beside().Frame(QStringLiteral("Purchaser"));
    purchaser.Text("fldJob10", QStringLiteral("Name"), &Job.PurchaserName);
    purchaser.Text("fldJob11", QStringLiteral("Address"), &Job.PurchaserAddress1);
    purchaser.Text("fldJob12", QStringLiteral(" "), &Job.PurchaserAddress2);
    MakeCity(purchaser, 13, Job.PurchaserCity, Job.PurchaserState, Job.PurchaserZip);
    MakeContact(purchaser, 16, Job.PurchaserContact, Job.PurchaserPhone);

    Form& lender = Body().Frame(QStringLiteral("Lender"));
    lender.Text("fldJob18", QStringLiteral("Name"), &Job.LenderName);
    lender.Text("fldJob19", QStringLiteral("1st Loan"), &Job.LenderLoan1Number);
    lender.Beside().Amount("fldJob20", QStringLiteral("Amount"), &Job.LenderLoan1Amount);
    lender.Text("fldJob21", QStringLiteral("2nd Loan"), &Job.LenderLoan2Number);
    lender.Beside().Amount("fldJob22", QStringLiteral("Amount"), &Job.LenderLoan2Amount);
    return Body().Beside().Frame(QStringLiteral("Job"));
}

bool frmJobInfo::CheckProject() {
    const QString title = QStringLiteral("Project Validation");
    clsJCProject known;
    if (Project.IsBlank() || known.Read("=", Project.Text())) return true;
    HeldLock lock;
    QString reason;
    if (!lock.Take(QStringLiteral("M04S1F03"), {}, {}, &reason)) {
        Message(QStringLiteral("You cannot enter a new project now.\n") + reason);
        Project.SetText(Project.OldText());
        return false;
    }
    if (AppMsgBox(QStringLiteral("That project number is not in the list.  Add it now?"),
                  YesNo | QuestionIcon, title) != AnswerYes) {
        AppMsgBox(QStringLiteral("Please choose a project from the list."), InformationIcon, title);
        return false;
    }
    frmAddProject(Project.Text()).Run();
    Project.Refresh(); // with its name
    return known.Read("=", Project.Text());
}

frmJCUser::frmJCUser(clsJCJob& job) : Window(QStringLiteral("User Defined Fields")) {
    QList<std::pair<int, Entry*>> shown;
    for (int i = FirstUserField; i < job.UserDefined.Count(); ++i) {
        const QString label = ControlInfo().JCName[i]();
        if (label.trimmed().isEmpty()) continue;
        Entry& entry = Body().UserDefined(("fldUser" + QByteArray::number(i)).constData(), label,
                                          ControlInfo().JCType[i]());
        entry.SetText(job.UserDefined[i]());
        shown.append({i, &entry});
    }
    OKAndCancel([&job, shown] {
        for (const auto& [i, entry] : shown) job.UserDefined[i] = entry->Text();
        return true;
    });
}

bool frmJCUser::HasFields() {
    for (int i = FirstUserField; i < ControlInfo().JCName.Count(); ++i)
        if (!ControlInfo().JCName[i]().trimmed().isEmpty()) return true;
    return false;
}

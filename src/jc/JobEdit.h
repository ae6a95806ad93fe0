#pragma once

#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCJob.h"
#include "jc/clsJCPayment.h"
#include "shared/clsMultiUser.h"
#include "shared/data/EditSession.h"
#include <QSet>
#include <optional>

// One job as three windows inside each other edit it: the job with its categories, the cost details of one
// category, the payments of one detail. Each has its own Save and Cancel; the company's books change with the
// job's Save. The windows show the records, ask the questions and call these classes, which say themselves
// why they refuse something.
//
// The records live as long as the edit, so that fields and grids can bind to them. A row of a grid is told by
// its bookmark, 0 for a new one; Store takes the values from the record and gives the row's bookmark, 0 when
// it was refused.
class JobEdit {
public:
    JobEdit();

    EditSession Session;    // what the records below work on
    clsJCJob Job;           // the open job
    clsJCCategory Category; // one of its categories at a time

    // Locks the job and reads all that belongs to it; false with the reason when another user has it, or
    // without when that was said. A number that no job has begins a new one. A new job that is open and gets
    // another such number keeps what was entered.
    bool Open(const QString& number, QString* reason = nullptr);
    bool IsOpen() const { return lock != nullptr; }
    bool IsNew() const { return isNew; }
    bool Save();                  // everything, and closes; when it is refused all stays as it is
    bool Delete();                // the job with its categories, details and payments, and closes
    void Close();                 // forgets the changes
    bool ChangesInDetail = false; // details were changed since the job was opened

    bool FirstCategory() { return Category.Read(">", Job.Job()); }
    // For a number typed in a category's row: the costs already recorded under it. None, with a message: the
    // job has that category.
    std::optional<Money> CostsUnder(const QString& number, Bookmark row);
    Bookmark StoreCategory(Bookmark row);
    bool RemoveCategory(Bookmark row);
    Money TotalBudget() { return IsOpen() ? Job.TotalBudget() : Money(); }
    Money TotalBudget(Bookmark row, Money budget); // with that budget typed for the row, not stored yet
    Money TotalCosts() { return IsOpen() ? Job.TotalCosts() : Money(); }
    bool SetAllComplete(); // false when they were

    // Keeps the additional job information that was set in Job. All its categories take the project, and the
    // account when it is a new one.
    void SaveInformation();

private:
    friend class DetailEdit;
    bool Load(const QString& number);
    EditSession& UpToDate(); // with what others have posted since

    std::unique_ptr<HeldLock> lock;
    bool isNew = false;
    QSet<QString> foundMeanwhile; // categories that postings have created since the job was opened
};

// A module that keeps keys of costs is told of those that were changed by hand or by a corrected invoice, in the
// transaction that saves them.
struct FollowCostKeys {
    using Renamed = std::vector<std::pair<std::unique_ptr<clsJCDetail>, std::unique_ptr<clsJCDetail>>>;
    using Follower = void (*)(const Renamed& renamed); // before and now
    explicit FollowCostKeys(Follower follower);
    static void Tell(const Renamed& renamed);
};

// Why the dates of a category cannot stand so; empty when they can.
QString CategoryDatesProblem(const QDate& start, const QDate& finish);

// The cost details of one category, with what others have posted until now. Until Save they can all be
// undone: the window's Cancel destroys this.
class DetailEdit {
public:
    DetailEdit(JobEdit& job, const QString& category);

    clsJCDetail Detail;
    QString Caption() const; // of its window and messages

    bool FirstDetail() { return Detail.Read(">=", job.Job.Job(), category, "", "", ""); }
    // What Accounts Payable or Payroll posted keeps its class, vendor, name and invoice, and stays.
    bool MayChangeKey(Bookmark row);
    bool MayDelete(Bookmark row);
    Bookmark Store(Bookmark row); // refused when another has the same class, vendor and invoice
    bool Remove(Bookmark row);    // its payments too
    Money TotalPayments(Bookmark row);
    void Save();

private:
    friend class PaymentEdit;
    bool IsPosted(Bookmark row);

    JobEdit& job;
    const QString category;
    EditLevel level;
    bool changed = false;
};

// The payments of one stored detail.
class PaymentEdit {
public:
    PaymentEdit(DetailEdit& details, Bookmark detail);

    clsJCPayment Payment;

    bool FirstPayment();
    bool MayChangeCheck(Bookmark row); // not of one that Accounts Payable posted
    bool MayDelete(Bookmark row);
    Bookmark Store(Bookmark row); // refused when another is by the same check
    bool Remove(Bookmark row);
    bool Save(); // false when more is paid than invoiced

private:
    bool IsPosted(Bookmark row);

    DetailEdit& details;
    clsJCDetail detail;
    EditLevel level;
    bool changed = false;
};

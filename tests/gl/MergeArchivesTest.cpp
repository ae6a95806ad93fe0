/*
 * Builds archive files of September 2010 in a temporary folder and checks that copies of them are
 * found and merged into the one in the archive folder. Amounts are running numbers, so overlapping
 * ranges show which postings two files share. A merge adds the missing postings first and renames
 * the source file last; the test that kills a merge depends on this order.
 */
#include "gl/MergeArchives.h"
#include "GLBooks.h"
#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

namespace {

const QDate September(2010, 9, 1);
const QString Title = QStringLiteral("Merge");

class MergeArchivesTest : public GLTest {
protected:
    // Posting i has the amount i, no date when i is even, and i % 3 as its cleared mark. The
    // database is closed when the function returns, so callers may copy, rename or reopen the
    // file. The folder "." is the archive folder itself.
    QString Make(const QString& folder, int from, int count) {
        QDir(Folder.path()).mkpath(folder);
        const QString path = Folder.filePath(folder + QStringLiteral("/Sep10-1.mdb"));
        Database archive(path, Database::Create);
        ArchiveLayout().CreateTables(archive);
        clsGLPosting posting(archive);
        Transaction transaction(archive);
        for (int i = from; i < from + count; ++i) {
            posting.AddNew();
            posting.Account = 10100;
            posting.Sequence = 1;
            posting.Amount = Money(i);
            posting.PostingDate = i % 2 ? September : QDate();
            posting.Description = QStringLiteral("Posting %1").arg(i);
            posting.Job = "12";
            posting.Cleared = short(i % 3);
            posting.EnteredAt = QDateTime(September, QTime(12, 0));
            posting.Save();
        }
        transaction.Commit();
        return path;
    }
};

} // namespace

TEST_F(MergeArchivesTest, CopiesAreFoundEverywhereButInTheArchiveFolder) {
    EXPECT_TRUE(MonthsWithArchive().isEmpty());
    Make(QStringLiteral("."), 1, 1);
    const QString below = Make(QStringLiteral("old/disk"), 1, 1);
    ASSERT_TRUE(QFile::copy(below, Folder.filePath(QStringLiteral("old/SEP10-1.MDB"))));
    ASSERT_TRUE(QFile::copy(below, Folder.filePath(QStringLiteral("old/Sep10-12.mdb"))));
    EXPECT_EQ(MonthsWithArchive(), QList<QDate>{September});
    // Subfolders are searched at any depth and upper or lower case does not matter, but Sep10-12
    // is not taken for Sep10-1.
    EXPECT_EQ(FindArchiveCopies(September, {Folder.path()}).Found,
              (QStringList{Folder.filePath(QStringLiteral("old/SEP10-1.MDB")), below}));
}

TEST_F(MergeArchivesTest, WholePostingsJoinTheArchiveOnceAndTheirFileIsRenamed) {
    const QString primary = Make(QStringLiteral("."), 1, 4);
    const QString other = Make(QStringLiteral("other"), 3, 4); // 3 and 4 are in both
    {
        Database archive(primary);
        // Postings 3 and 4 now differ from their twins in the cleared mark alone. They must still
        // count as the same postings: 4 rows and the new 5 and 6 make 6, not 8.
        archive.Execute(QStringLiteral(R"(UPDATE "GL Postings" SET Cleared = 2)"));
    }
    const QString damaged = Folder.filePath(QStringLiteral("damaged.mdb"));
    QFile file(damaged);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(QByteArray(5000, 'n'));
    file.close();
    User.Expect(QStringLiteral("is damaged or not a database"));
    EXPECT_EQ(MergeArchives(September, {damaged, other, primary}, Title),
              QStringList{Folder.filePath(QStringLiteral("other/Sep10-1.GL"))});
    EXPECT_TRUE(QFile::exists(damaged) && QFile::exists(primary) && !QFile::exists(other));
    Database archive(primary);
    clsGLPosting posting(archive);
    EXPECT_EQ(posting.RecordCount(), 6);
    ASSERT_TRUE(posting.MoveLast());
    EXPECT_EQ(posting.Amount(), 6_usd);
    EXPECT_EQ(posting.Job(), u"    12");
    // Posting 6 brings its own mark, 6 % 3 = 0, and not the 2 that the archive's rows were given.
    EXPECT_EQ(posting.Cleared(), 0);
    EXPECT_EQ(posting.EnteredAt(), QDateTime(September, QTime(12, 0)));
}

TEST_F(MergeArchivesTest, TwoPostingsThatAreAlikeAreTwo) {
    const QString archive = Make(QStringLiteral("."), 1, 1), whole = Make(QStringLiteral("other"), 1, 1);
    const auto repeat = QStringLiteral(R"(INSERT INTO "GL Postings"(%1) SELECT %1 FROM "GL Postings")");
    {
        Database other(whole); // two checks of one run over the same amount
        other.Execute(repeat.arg(clsGLPosting(other).ColumnList()));
    }
    // One such posting in the archive does not cover two in the other file, so likes are compared
    // by their number. The first AddPostings adds the one that lacks, the second nothing.
    EXPECT_FALSE(HasPostingsOf(whole, archive));
    for (int time = 1; time <= 2; ++time) AddPostings(whole, archive);
    EXPECT_TRUE(HasPostingsOf(whole, archive));
    Database merged(archive);
    EXPECT_EQ(clsGLPosting(merged).RecordCount(), 2);
}

TEST_F(MergeArchivesTest, AMergeKilledAtAnyMomentIsCompletedByTheNextOne) {
    for (int round = 0; round < 20; ++round) {
        const QString primary = Make(QStringLiteral("."), 1, 300),
                      other = Make(QStringLiteral("other"), 301, 300);
        const pid_t child = fork();
        if (child == 0) {
            MergeArchives(September, {other}, Title);
            // Without _exit the child would run on through the test and the fixture's teardown, on
            // files that the parent still uses.
            _exit(0);
        }
        QThread::usleep(ulong(QRandomGenerator::global()->bounded(40000)));
        kill(child, SIGKILL);
        // The child must be gone before the files are looked at. If the source still has its old
        // name, the merge is run again; if not, all 600 postings must be there already.
        waitpid(child, nullptr, 0);
        if (QFile::exists(other)) {
            EXPECT_EQ(MergeArchives(September, {other}, Title).size(), 1);
        }
        EXPECT_EQ(Archived("Sep10-1.mdb"), 600) << "round " << round;
        QFile::remove(primary);
        QFile::remove(Folder.filePath(QStringLiteral("other/Sep10-1.GL")));
    }
}

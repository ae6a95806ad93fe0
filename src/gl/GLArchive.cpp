/*
 * Finds, creates and attaches the monthly archive databases. A missing archive starts as a copy of
 * a template, and PrepareArchive checks the version of old and new ones alike. OpenMonthArchive
 * then attaches the file to the company database while the object lives. Errors in preparing or
 * attaching travel as DatabaseError to Report, which turns them into a message. CheckArchivePath
 * and OpenMonthArchive read the shared ControlInfo() anew; the other functions use it as it
 * stands.
 */
#include "gl/GLArchive.h"

#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Files.h"
#include "shared/data/Layouts.h"
#include "shared/values/Values.h"
#include <QDir>
#include <QFileInfo>

namespace {

const QString TemplateName = QStringLiteral("TWArch.MDB");

QString ArchiveFolder() {
    return ResolveDataPath(ControlInfo().ArchiveDataPath());
}

// The template in the archive folder, brought there from the program folder when missing. False: neither has it.
bool PlaceTemplate() {
    // A template already in the folder stays, whatever its version; PrepareArchive copes with a
    // newer one.
    const QString target = FindFile(ArchiveFolder() + u'/' + TemplateName);
    if (QFileInfo::exists(target)) return true;
    const QString original = FindFile(ProgramFolder() + u'/' + TemplateName);
    if (!QFileInfo::exists(original)) return false;
    CopyWhole(original, target);
    return true;
}

// RefuseNewer answers by throwing, so a DatabaseError from it means yes. Opening the file and
// reading its number stand outside the try, so their errors reach the caller.
bool IsNewer(const QString& archive) {
    Database file(archive, Database::ReadOnly);
    const int number = LayoutNumber(file);
    try {
        ArchiveLayout().RefuseNewer(file, number);
        return false;
    } catch (const DatabaseError&) {
        return true;
    }
}

void PrepareArchive(const QString& path) {
    // Checked first, so that a folder out of reach is reported as such and not as a missing
    // template.
    if (!QFileInfo(ArchiveFolder()).isDir())
        throw DatabaseError(0, QStringLiteral("The folder %1 cannot be reached.")
                                   .arg(QDir::toNativeSeparators(ArchiveFolder())));
    if (!QFileInfo::exists(FindFile(path))) {
        if (!PlaceTemplate())
            throw DatabaseError(0, QStringLiteral("The template %1 is missing.").arg(TemplateName));
        // The folder's template may be from a newer program, with which others work in another company.
        const QString own = FindFile(ProgramFolder() + u'/' + TemplateName);
        QString original = FindFile(ArchiveFolder() + u'/' + TemplateName);
        if (QFileInfo::exists(own) && IsNewer(original)) original = own;
        CopyWhole(original, path);
    }
    Database archive(path);
    CheckArchiveVersion(archive);
}

// The result is false in every case, so that a caller can return it directly.
bool Report(const QString& path, const DatabaseError& problem) {
    const QString help = QStringLiteral("\n\nTo get the month back from a backup, choose \"Repair and "
                                        "Compact Data\" in the menu \"Housekeeping\".");
    AppMsgBox(QStringLiteral("Cannot open or create %1.  Error %2 %3")
                  .arg(QDir::toNativeSeparators(path))
                  .arg(problem.Code())
                  .arg(problem.Text()) +
              (problem.IsDamage() ? help : QString()));
    return false;
}

} // namespace

QString GLArchiveFileName(const QDate& month, bool withFolder) {
    // The year is padded to two digits: March 2005 for company 2 gives "Mar05-2.mdb".
    const QString name = QStringLiteral("%1%2-%3.mdb")
                             .arg(QString::fromLatin1(MonthNames[size_t(month.month())]).left(3))
                             .arg(month.year() % 100, 2, 10, QLatin1Char('0'))
                             .arg(Session().Company);
    return withFolder ? ArchiveFolder() + u'/' + name : name;
}

// Takes the year from the fourth and fifth characters and compares the whole name with the twelve
// that year can have, so the company number must match too. For "sep10-1.mdb" in company 1 the
// ninth name fits.
QDate MonthOfArchive(const QString& name) {
    const QDate january = ParseDateEntry(QStringLiteral("1/1/") + name.mid(3, 2));
    for (int month = 0; january.isValid() && month < 12; ++month)
        if (name.compare(GLArchiveFileName(january.addMonths(month), false), Qt::CaseInsensitive) == 0)
            return january.addMonths(month);
    return {};
}

bool CheckArchivePath() {
    ControlInfo().Read();
    const QString path = ControlInfo().ArchiveDataPath(), title = QStringLiteral("General Ledger Archives");
    const QFileInfo folder(ArchiveFolder());
    if (!folder.isDir() || !folder.isWritable()) {
        AppMsgBox(
            QStringLiteral("The path %1 is not valid.\nPlease enter a valid Archive data path in "
                           "Control Information.\n\nIf it lies on a drive or another computer that is not "
                           "connected, connect that instead.")
                .arg(path),
            OKOnly, title);
        return false;
    }
    if (PlaceTemplate()) return true;
    AppMsgBox(QStringLiteral("The file TWARCH.MDB could not be found in the archive directory (%1).\nThat "
                             "file must be present before General Ledger processed postings can be accessed.")
                  .arg(path),
              OKOnly, title);
    return false;
}

bool IsOpenMonthMissing() {
    return !ControlInfo().MayChangeGLOpenMonth() &&
           !QFileInfo::exists(FindFile(GLArchiveFileName(ControlInfo().EarliestGLPostingDate(), true)));
}

// Asks only when the open month's processed archive is missing from a folder that exists. A
// missing folder passes without a question, because PrepareArchive then refuses it with its own
// message.
static bool MayBeginAnew(const QDate& month) {
    const QString folder = ArchiveFolder();
    if (month != ControlInfo().EarliestGLPostingDate() || !IsOpenMonthMissing() || !QFileInfo(folder).isDir())
        return true;
    return AskCarefully(
        QStringLiteral(
            "Begin a new archive for %1, without the postings processed so far?\n\nTheir archive %2 is not "
            "in\n%3.\n\nIf that drive is not connected, answer No and connect it.  If the file is lost, "
            "answer No and choose \"Repair and Compact Data\" in the menu \"Housekeeping\".")
            .arg(MonthText(month), GLArchiveFileName(month, false), QDir::toNativeSeparators(folder)),
        QStringLiteral("General Ledger Archives"));
}

OpenMonthArchive::OpenMonthArchive(const QDate& wanted, const QByteArray& schema) : schema(schema) {
    ControlInfo().Read();
    // A wanted date is brought to the first of its month, so 17 September becomes 1 September;
    // MayBeginAnew compares it with the open month as a whole date.
    month =
        wanted.isValid() ? QDate(wanted.year(), wanted.month(), 1) : ControlInfo().EarliestGLPostingDate();
    if (!MayBeginAnew(month)) return;
    const QString path = GLArchiveFileName(month, true);
    try {
        PrepareArchive(path);
        CompanyDatabase().Attach(path, schema);
        // Set last, so that the destructor detaches only what was really attached.
        open = true;
    } catch (const DatabaseError& problem) {
        Report(path, problem);
    }
}

OpenMonthArchive::~OpenMonthArchive() {
    if (!open) return;
    try {
        CompanyDatabase().Detach(schema);
    } catch (const DatabaseError& problem) {
        qWarning("%s", qPrintable(problem.Text()));
    }
}

bool StartMonthArchive(const QDate& month) {
    const QString path = FindFile(GLArchiveFileName(month, true));
    try {
        // Its journal goes when the new one is made.
        if (QFileInfo::exists(path) && !QFile::remove(path))
            throw DatabaseError(0, QStringLiteral("The older file of that name cannot be removed."));
        // With the old file gone, PrepareArchive copies the template; otherwise it would keep the
        // old postings.
        PrepareArchive(path);
        return true;
    } catch (const DatabaseError& problem) {
        return Report(path, problem);
    }
}

#include "gl/windows/frmGLMerge.h"

#include "gl/GLArchive.h"
#include "gl/MergeArchives.h"
#include "shared/window/MainWindow.h"
#include <QDir>
#include <QLabel>
#include <QPushButton>

static const Command merge("mnuGLMerge", [] { OpenWindow<frmGLMerge>(); });

frmGLMerge::frmGLMerge()
    : Wizard(QStringLiteral("Merge General Ledger Archives")), months(MonthsWithArchive()) {
    for (const QFileInfo& drive : QDir::drives()) SearchIn << drive.filePath();

    Form& first = Page();
    first.Note(
        QStringLiteral("Use this function to mix the postings from two General Ledger archive files for "
                       "the same company and the same month into one file."));
    if (months.isEmpty()) {
        first.Note(QStringLiteral(
            "No archive files were found in the Archive Path of Control Information.\n\nIf that path is a "
            "floppy drive, please check that the diskette is in the drive before you begin this "
            "wizard.\n\nChanging the Archive Path does not copy your archive files to the new "
            "location.\n\nThe archive file receiving the postings must be in the Archive Path of Control "
            "Information.\n\nClick Cancel to exit this wizard."));
    } else {
        first.Note(QStringLiteral(
            "Postings for the same month can end up in two files when:\n\n"
            "• Archive files from the DOS version of Trestlewood are converted AFTER processing the first "
            "time "
            "in Trestlewood for Windows.\n"
            "• The Archive path in Control Information is changed and archive files are not copied to the "
            "new "
            "location.\n"
            "• Archives are maintained on floppy disk, and the wrong disk was inserted during Process "
            "Postings."));
        first.Note(QStringLiteral(
            "The archive file receiving the postings must be in the Archive Path of Control Information.\n\n"
            "The archive file supplying the postings must be somewhere on the same computer.\n\nClick Next "
            "to "
            "select archive files to merge."));
    }

    Form& second = Page();
    second.Note(QStringLiteral("Select the month and year"));
    monthList = List("lstMonths", second);
    for (const QDate& month : months)
        monthList->addItem(QStringLiteral("%1  (%2)")
                               .arg(MonthText(month, QStringLiteral(", ")), GLArchiveFileName(month, false)));
    monthList->setCurrentRow(0);

    Form& third = Page();
    third.Note(QStringLiteral("These archive files were found on your computer.\nSelect one or more to merge "
                              "with your primary archive file."));
    found = List("lstFound", third);
    found->setSelectionMode(QAbstractItemView::ExtendedSelection);

    Form& fourth = Page();
    fourth.Note(QStringLiteral("You have chosen to copy postings from this file:"));
    source = fourth.Note({}, "txtSource");
    fourth.Note(QStringLiteral("Into the primary archive file:"));
    target = fourth.Note({}, "txtPrimary");
    fourth.Note(QStringLiteral("Click Next to begin copying."));

    Form& last = Page();
    last.Note(
        QStringLiteral("The General Ledger Archives have been merged.\n\nAll of the archive files used in "
                       "this process have been renamed:"));
    renamed = last.Note({}, "txtRenamed");
    last.Note(QStringLiteral("The combined copy of all the archives is now found in:"));
    combined = last.Note({}, "txtCombined");
}

QListWidget* frmGLMerge::List(const char* name, Form& page) {
    auto* list = new QListWidget(&page);
    list->setObjectName(QString::fromLatin1(name));
    list->setMinimumWidth(list->fontMetrics().averageCharWidth() * 80); // of paths
    page.AddGrowing(list);
    return list;
}

QDate frmGLMerge::Month() const {
    return months.value(monthList->currentRow());
}

QStringList frmGLMerge::Files() const {
    QStringList files;
    for (int row = 0; row < found->count(); ++row)
        if (found->item(row)->isSelected()) files << found->item(row)->data(Qt::UserRole).toString();
    return files;
}

int frmGLMerge::Search() {
    const ArchiveSearch search = FindArchiveCopies(Month(), SearchIn);
    if (search.Cancelled) return ChooseMonth;
    found->clear();
    for (const QString& file : search.Found)
        (new QListWidgetItem(QDir::toNativeSeparators(file), found))->setData(Qt::UserRole, file);
    if (search.Found.isEmpty()) {
        Message(QStringLiteral("No other archive files were found on your computer."));
        return ChooseMonth;
    }
    if (search.Found.size() > 1) return ChooseFiles;
    found->selectAll();
    return Confirm;
}

int frmGLMerge::Next(int page) {
    if (page == ChooseMonth) return Search();
    if (page == ChooseFiles && Files().isEmpty()) {
        Message(QStringLiteral("You must select one or more archive files to merge before proceeding"));
        return page;
    }
    if (page == Confirm) {
        const QStringList done = MergeArchives(Month(), Files(), windowTitle());
        if (done.isEmpty()) return page;
        QStringList names;
        for (const QString& file : done) names << QDir::toNativeSeparators(file);
        renamed->setText(names.join(u'\n'));
    }
    return page + 1;
}

int frmGLMerge::Back(int page) {
    return page == Confirm && found->count() == 1 ? int(ChooseMonth) : page - 1;
}

void frmGLMerge::Shown(int page) {
    if (page == Confirm) {
        const QStringList files = Files();
        source->setText(files.size() == 1 ? QDir::toNativeSeparators(files.first())
                                          : QStringLiteral("%1 files").arg(files.size()));
        for (QLabel* primary : {target, combined})
            primary->setText(QDir::toNativeSeparators(GLArchiveFileName(Month(), true)));
    }
    btnNext->setEnabled(page != Merged && !months.isEmpty());
    if (page != Merged) return;
    btnBack->setEnabled(false);
    btnCancel->setText(QStringLiteral("Finished"));
}

bool frmGLMerge::MayClose() {
    return CurrentPage() == Merged || Wizard::MayClose();
}

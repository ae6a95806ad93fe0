#include "Windows.h"
#include "jc/JCLibrary.h"
#include "jc/JobCost.h"
#include <QTemporaryDir>

namespace {

class JobToolsWindowsTest : public JobCostBooks<WindowTest> {
protected:
    JobToolsWindowsTest() {
        Session().DataPath = Folder.path();
        AddCategory("100", "Walls", "A1");
    }
    void ChooseFile(const QString& name) {
        WhenOpens<QFileDialog>([this, name](QFileDialog& dialog) {
            auto* field = dialog.findChild<QLineEdit*>();
            field->setFocus();
            field->setText(Folder.filePath(name));
            Press(Qt::Key_Return);
        });
    }
    QTemporaryDir Folder;
};

} // namespace

TEST_F(JobToolsWindowsTest, AJobIsMadeFromOldOnes) {
    CommandOf(QStringLiteral("mnuJCCopy"))();
    QWidget& window = *OpenWindows().last();
    User.Expect(QStringLiteral("Please enter a new job number"));
    Click(window, "btnCopy");
    TypeIn(window, "fldJob", QStringLiteral("200"));
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldName"), u"House");
    User.Expect(QStringLiteral("Please select a job to copy."));
    Click(window, "btnCopy");
    Find<QTreeWidget>(window, "lstAll").topLevelItem(0)->setSelected(true);
    Click(window, "btnAdd");
    Picture(window, QStringLiteral("frmJCCopy"));
    User.Expect(QStringLiteral("onto itself."));
    Click(window, "btnCopy");
    TypeIn(window, "fldJob", QStringLiteral("300"));
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldName"), u"") << "House is the other one's";
    TypeIn(window, "fldName", QStringLiteral("Villa"));
    User.Expect(QStringLiteral("Ready to create job 300, Villa?"), AnswerYes);
    Click(window, "btnCopy");
    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_EQ(clsJCCategory().RecordCount("300"), 1);
}

TEST_F(JobToolsWindowsTest, JobsGoToANewArchiveAndBack) {
    WhenOpens<Window>([](Window& introduction) {
        Picture(introduction, QStringLiteral("frmJCArchiveIntro"));
        Click(introduction, "btnCreate");
    });
    ChooseFile(QStringLiteral("Old"));
    CommandOf(QStringLiteral("mnuJCArchive"))();
    ASSERT_EQ(OpenWindows().size(), 1);
    QWidget& window = *OpenWindows().last();
    User.Expect(QStringLiteral("before jobs can be archived."));
    Click(window, "btnOK");
    Find<QTreeWidget>(window, "lstAll").topLevelItem(0)->setSelected(true);
    Click(window, "btnAdd");
    Picture(window, QStringLiteral("frmJCArchive"));
    User.Expect(QStringLiteral("Process complete."));
    Click(window, "btnOK");
    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_FALSE(JobArchiveDatabase().IsOpen());

    clsJCJob job;
    ASSERT_TRUE(job.Delete("200"));
    ChooseFile(QStringLiteral("Old.mdb"));
    CommandOf(QStringLiteral("mnuJCFromArchive"))();
    ASSERT_EQ(OpenWindows().size(), 1);
    QWidget& back = *OpenWindows().last();
    Find<QTreeWidget>(back, "lstAll").topLevelItem(0)->setSelected(true);
    Click(back, "btnAdd");
    User.Expect(QStringLiteral("Process complete."));
    Click(back, "btnOK");
    EXPECT_TRUE(job.Read("=", "200"));
    EXPECT_EQ(clsJCCategory().RecordCount("200"), 1);
}

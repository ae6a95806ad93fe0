/*
 * Opens a window from the menu that converts the data of the DOS system in a chosen folder.
 * Convert() runs the conversion while both buttons are disabled and isAtWork makes MayClose()
 * refuse, then brings the company's name up to date and closes the window.
 */
#include "conversion/DosConversion.h"
#include "shared/window/MainWindow.h"
#include "shell/windows/Shell.h"
#include <QPushButton>

namespace {

class frmConvert : public Window {
public:
    frmConvert() : Window(DosTitle) {
        Folder.SetText(QStringLiteral("C:\\TRWD"));
        btnOK = Button("btnOK", QStringLiteral("&Begin Conversion"), [this] { Convert(); });
        SetDefault(btnOK);
        btnCancel = ExitButton("btnCancel", QStringLiteral("Cancel"));
    }

private:
    void Convert() {
        for (QPushButton* button : {btnOK, btnCancel}) button->setEnabled(false);
        isAtWork = true;
        SayErrors([&] { DosConversion(Folder.Text()).Run(PayrollOnly.IsChecked()); }, windowTitle());
        // Has to come before Close(), as MayClose() refuses while it is set.
        isAtWork = false;
        Security().Rename(Session().Company, Session().CompanyName);
        ShowStatus({}); // the company may have another name and open month now
        Close();
    }
    bool MayClose() override { return !isAtWork; }

    QLabel* Purpose = Body().Note(QStringLiteral(
        "Convert your data files from Trestlewood II for DOS.  The existing data files will be left "
        "intact.  Data already present in the new system will not be overwritten."));
    // Members are set up in the order of their declaration and before the constructor's body, so
    // Folder exists when the constructor fills it.
    Entry& Folder =
        Body().Frame(QStringLiteral("Trestlewood II (old system) directory:")).Path("fldTWDir", QString());
    Entry& PayrollOnly = Body().CheckBox("chkPayrollOnly", QStringLiteral("Convert &Payroll only"));
    QPushButton *btnOK, *btnCancel;
    bool isAtWork = false;
};

const Command conversion("mnuConvertDOS", [] { OpenWindow<frmConvert>(); });

} // namespace

/*
 * Opens a window from the menu that converts the Sablecrest data of one company from a folder,
 * below warnings to the user. Convert() closes the window after its run, unless an income account
 * has to be entered elsewhere first: then the window stays open and the user can begin again.
 */
#include "conversion/Sablecrest.h"
#include "shared/window/MainWindow.h"
#include "shared/window/Window.h"
#include <QPushButton>

namespace {

class frmConvertSablecrest : public Window {
public:
    frmConvertSablecrest() : Window(SablecrestTitle) {
        btnOK = Button("btnOK", QStringLiteral("&OK"), [this] { Convert(); });
        ExitButton("btnCancel", QStringLiteral("&Cancel"));
        SetDefault(btnOK);
    }

private:
    void Convert() {
        btnOK->setEnabled(false);
        running = true;
        bool waits = false; // for what the user has to enter elsewhere first
        SayErrors(
            [&] {
                const SablecrestFiles files(Company.Text(), Folder.Text());
                // LacksIncomeAccount() is asked only when the conversion returns false. An error
                // that ends this lambda early leaves waits false, so the window closes.
                waits = !ConvertSablecrest(files) && LacksIncomeAccount(files);
            },
            SablecrestTitle);
        running = false;
        btnOK->setEnabled(waits);
        if (waits) return;
        ShowStatus({}); // another month may be open now
        Close();
    }
    bool MayClose() override { return !running && Window::MayClose(); }

    Form& Warn() {
        Body().Note(QStringLiteral("Warning!"));
        Body().Note(QStringLiteral("This function can destroy your existing data!"));
        Body().Note(QStringLiteral("Use only under the supervision of VNHI Support."));
        Body().Note(
            QStringLiteral("Depending on the size of your Sablecrest dataset and the speed of your computer, "
                           "this operation may take several hours."));
        return Body();
    }

    // Runs Warn() first, so the warnings stand above the entries; it has to be declared before
    // Company and Folder, which are made through it.
    Form& Fields = Warn();
    Entry& Company = Fields.Number("fldCompany", QStringLiteral("Company &number")).Size(3);
    Entry& Folder = Fields.Path("fldFolder", QStringLiteral("&Data path"));
    QPushButton* btnOK;
    bool running = false;
};

const Command convert("mnuConvertSablecrest", [] { OpenWindow<frmConvertSablecrest>(); });

} // namespace

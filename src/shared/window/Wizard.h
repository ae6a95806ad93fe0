#pragma once

#include "shared/window/Window.h"

class QStackedWidget;

// Several pages, one after the other, with "< Back", "Next >" and "Cancel".
class Wizard : public Window {
public:
    explicit Wizard(const QString& caption);

    Form& Page(); // adds the next page; the first is number 0
    int CurrentPage() const;
    void GoTo(int page);

protected:
    // The page that follows, or the same one when something is missing, said with a message. The last page
    // gives Finished after its work is done, which closes the wizard.
    virtual int Next(int page) { return page + 1; }
    virtual int Back(int page) { return page - 1; }
    virtual void Shown(int) {} // captions and what the page needs; Back is disabled on the first page
    static constexpr int Finished = -1;

    // Asked by Cancel, on all pages but the first; empty: nothing is asked.
    QString CancelQuestion = QStringLiteral("Cancel this wizard?");
    bool MayClose() override;

    QPushButton *btnBack, *btnNext, *btnCancel;

private:
    QStackedWidget* pages;
    bool shownFirst = false;
    void showEvent(QShowEvent* event) override;
};

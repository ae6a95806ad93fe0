#include "shared/window/Wizard.h"

#include <QPushButton>
#include <QStackedWidget>

Wizard::Wizard(const QString& caption) : Window(caption), pages(new QStackedWidget(&Body())) {
    Body().AddGrowing(pages);
    btnBack = Button("btnBack", QStringLiteral("< &Back"), [this] { GoTo(Back(CurrentPage())); });
    btnNext = Button("btnNext", QStringLiteral("&Next >"), [this] {
        int next = 0;
        try {
            next = Next(CurrentPage());
        } catch (...) { // what failed can be tried again
            btnNext->setEnabled(true);
            throw;
        }
        if (next == Finished)
            Done();
        else if (next != CurrentPage())
            GoTo(next);
    });
    btnCancel = ExitButton("btnCancel", QStringLiteral("Cancel"));
    SetDefault(btnNext);
}

Form& Wizard::Page() {
    auto* page = new Form(this, pages);
    pages->addWidget(page);
    return *page;
}

int Wizard::CurrentPage() const {
    return pages->currentIndex();
}

void Wizard::GoTo(int page) {
    pages->setCurrentIndex(page);
    btnBack->setEnabled(page > 0);
    Shown(page);
    btnNext->setFocus(Qt::OtherFocusReason); // on a page without fields
    FocusFirstIn(pages->currentWidget());
}

void Wizard::showEvent(QShowEvent* event) {
    if (!shownFirst) {
        shownFirst = true;
        GoTo(0);
    }
    Window::showEvent(event);
}

bool Wizard::MayClose() {
    return CurrentPage() <= 0 || CancelQuestion.isEmpty() ||
           Message(CancelQuestion, YesNo | QuestionIcon) == AnswerYes;
}

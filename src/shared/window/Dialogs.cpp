#include "shared/window/Dialogs.h"

#include "shared/window/MainWindow.h"
#include <QtWidgets>

namespace {

constexpr int WorkThatLasts = 400, Redraw = 50; // milliseconds

QWidget* Parent() {
    QWidget* modal = QApplication::activeModalWidget();
    return modal ? modal : QApplication::activeWindow();
}

} // namespace

Dialogs::~Dialogs() {
    SetUserInterface(nullptr);
    delete window;
}

int Dialogs::Message(const QString& text, int flags, const QString& title) {
    const AskPointer ask;
    QMessageBox box(Parent());
    box.setWindowTitle(title);
    box.setTextFormat(Qt::PlainText);
    box.setText(QString(text).replace(u'\r', u'\n'));
    switch (flags & 0x70) {
    case StopIcon:
        box.setIcon(QMessageBox::Critical);
        break;
    case QuestionIcon:
        box.setIcon(QMessageBox::Question);
        break;
    case ExclamationIcon:
        box.setIcon(QMessageBox::Warning);
        break;
    case InformationIcon:
        box.setIcon(QMessageBox::Information);
    }
    QList<std::pair<QPushButton*, int>> buttons;
    const auto add = [&](const char* caption, QMessageBox::ButtonRole role, int answer) {
        buttons.append({box.addButton(QString::fromLatin1(caption), role), answer});
    };
    const int kind = flags & 7;
    if (kind == YesNo || kind == YesNoCancel || kind == YesAllNo)
        add("&Yes", QMessageBox::YesRole, AnswerYes);
    if (kind == YesAllNo) add("Yes to &All", QMessageBox::YesRole, AnswerAll);
    if (kind == YesNo || kind == YesNoCancel || kind == YesAllNo) add("&No", QMessageBox::NoRole, AnswerNo);
    if (kind == RetryCancel) add("&Retry", QMessageBox::AcceptRole, AnswerRetry);
    if (kind == OKOnly || kind == OKCancel) add("OK", QMessageBox::AcceptRole, AnswerOK);
    if (kind == OKCancel || kind == RetryCancel || kind == YesNoCancel)
        add("Cancel", QMessageBox::RejectRole, AnswerCancel);
    box.setDefaultButton(buttons[flags & SecondButtonDefault && buttons.size() > 1 ? 1 : 0].first);
    box.setEscapeButton(buttons.last().first);
    box.exec();
    for (const auto& [button, answer] : buttons)
        if (box.clickedButton() == button) return answer;
    return buttons.last().second;
}

void Dialogs::ProgressBegan(const QString& task, int total, bool mayCancel) {
    if (tasks.isEmpty()) running.start();
    tasks.append({task, std::max(1, total), 0, mayCancel});
    if (window) ShowTask();
}

void Dialogs::ShowTask() {
    const Task& task = tasks.last();
    window->setLabelText(task.Text);
    window->setRange(0, task.Total);
    window->setValue(std::min(task.Done, task.Total));
    if (!task.MayCancel) window->setCancelButton(nullptr);
}

bool Dialogs::ProgressMade(int done) {
    tasks.last().Done = done;
    if (!window) {
        if (running.elapsed() < WorkThatLasts) return true;
        window = new QProgressDialog(Parent());
        window->setWindowTitle(QStringLiteral("In Progress"));
        window->setWindowModality(Qt::ApplicationModal);
        window->setMinimumDuration(0);
        window->setAutoReset(false);
        window->setAutoClose(false);
        window->setMinimumWidth(window->fontMetrics().averageCharWidth() * 60);
        ShowTask();
        shown.start();
    }
    if (shown.elapsed() >= Redraw) {
        window->setValue(std::min(done, tasks.last().Total)); // lets a press of Cancel through
        shown.restart();
    }
    return !(tasks.last().MayCancel && window->wasCanceled());
}

void Dialogs::ProgressEnded() {
    tasks.removeLast();
    if (tasks.isEmpty()) {
        delete window;
        window = nullptr;
    } else if (window) {
        ShowTask();
    }
}

#pragma once

#include "shared/Messages.h"

// Presses Enter at whatever is asked while it lives.
class Hurried : public UserInterface {
public:
    Hurried() : before(SetUserInterface(this)) {}
    ~Hurried() override { SetUserInterface(before); }
    Hurried(const Hurried&) = delete;
    Hurried& operator=(const Hurried&) = delete;

    QStringList Asked;

private:
    int Message(const QString& text, int flags, const QString&) override {
        Asked << text;
        const int kind = flags & 7;
        const bool isCareful = flags & SecondButtonDefault;
        if (kind == OKOnly || kind == OKCancel) return isCareful ? AnswerCancel : AnswerOK;
        return isCareful ? AnswerNo : AnswerYes;
    }
    void ProgressBegan(const QString&, int, bool) override {}
    bool ProgressMade(int) override { return true; }
    void ProgressEnded() override {}

    UserInterface* before;
};

#pragma once

#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Layouts.h"
#include <gtest/gtest.h>

// How failed comparisons show them.
inline void PrintTo(const QString& text, std::ostream* out) {
    *out << '"' << text.toStdString() << '"';
}
inline void PrintTo(Money amount, std::ostream* out) {
    PrintTo(amount.ToText(), out);
}

// Answers the program's messages by a script: a message that no line expects fails the test.
class ScriptedUser : public UserInterface {
public:
    ScriptedUser() { SetUserInterface(this); }
    ~ScriptedUser() override {
        for (const Line& line : script) ADD_FAILURE() << "Never said: " << qPrintable(line.Text);
        SetUserInterface(nullptr);
    }
    // The next message must contain the text. While it is shown, something else may happen.
    void Expect(const QString& text, int answer = AnswerOK, const std::function<void()>& meanwhile = {}) {
        script.append({text, answer, meanwhile});
    }

    int Message(const QString& text, int, const QString& title) override {
        if (script.isEmpty() || !text.contains(script.first().Text)) {
            ADD_FAILURE() << "Unexpected message: " << qPrintable(title + QStringLiteral(": ") + text);
            return AnswerCancel;
        }
        const Line line = script.takeFirst();
        if (line.Meanwhile) line.Meanwhile();
        return line.Answer;
    }
    void ProgressBegan(const QString&, int, bool) override {}
    bool ProgressMade(int) override { return true; }
    void ProgressEnded() override {}

private:
    struct Line {
        QString Text;
        int Answer;
        std::function<void()> Meanwhile;
    };
    QList<Line> script;
};

// Says yes to everything, and tries again while others hold a file.
class Consenting : public UserInterface {
    int Message(const QString&, int flags, const QString&) override {
        return (flags & 7) == RetryCancel ? AnswerRetry : AnswerYes;
    }
    void ProgressBegan(const QString&, int, bool) override {}
    bool ProgressMade(int) override { return true; }
    void ProgressEnded() override {}
};

// An empty company, open in September 2010, with user "ANN" at work in it.
class CompanyTest : public testing::Test {
protected:
    CompanyTest() {
        CompanyDatabase().Open(Database::InMemory());
        CompanyLayout().CreateTables(CompanyDatabase());
        Session() = {};
        Session().Company = 1;
        Session().User = QStringLiteral("ANN");
        clsControlInfo& information = ControlInfo();
        information.AddNew();
        information.CompanyNumber = 1;
        information.CompanyName = QStringLiteral("Test Builders");
        information.CurrentlyOpenMonth = 9;
        information.CurrentlyOpenYear = 2010;
        information.MonthFiscalYearEnds = 12;
        information.CompanyDate = QDate(2010, 9, 15);
        information.Save();
    }
    ~CompanyTest() override { CompanyDatabase().Close(); }

    ScriptedUser User;
};

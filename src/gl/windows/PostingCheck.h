#pragma once

#include "gl/clsGLAccount.h"
#include "shared/window/Window.h"

// An account's field or column is to be blank or to name an account that takes postings: blank when it is so, else the
// refusal, which may name what was typed as %1.
template <class Field> QString PostingProblem(const Field& account, const QString& refusal) {
    if (account.Number() == 0 || clsGLAccount().IsGLPostingAccount(account.Text())) return {};
    return refusal.contains(u"%1") ? refusal.arg(account.Text().trimmed()) : refusal;
}

// That as the field's check, which the window refuses.
template <class Field>
std::function<bool()> PostingCheck(const Window& window, const Field& account, const char* refusal) {
    return [&window, &account, text = QString::fromUtf8(refusal)] {
        const QString problem = PostingProblem(account, text);
        return problem.isEmpty() || window.Refuse(problem);
    };
}

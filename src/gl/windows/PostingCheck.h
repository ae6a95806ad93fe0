#pragma once

#include "gl/clsGLAccount.h"
#include "shared/window/Window.h"

// An account's field or column is to name an account that takes postings, or to be blank where it may: blank when it
// is so, else the refusal, which may name what was typed as %1.
template <class Field>
QString PostingRefusal(const Field& account, const QString& refusal, bool mayBeBlank = true) {
    if ((mayBeBlank && account.Number() == 0) || clsGLAccount().IsGLPostingAccount(account.Text())) return {};
    return refusal.contains(u"%1") ? refusal.arg(account.Text().trimmed()) : refusal;
}

// A field's check that has the window refuse what PostingRefusal refuses.
template <class Field> std::function<bool()> PostingCheck(const Window& window, const Field& account,
                                                          const char* refusal, bool mayBeBlank = true) {
    return [&window, &account, text = QString::fromUtf8(refusal), mayBeBlank] {
        const QString problem = PostingRefusal(account, text, mayBeBlank);
        return problem.isEmpty() || window.Refuse(problem);
    };
}

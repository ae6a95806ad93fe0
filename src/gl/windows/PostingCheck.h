#pragma once

#include "gl/clsGLAccount.h"
#include "shared/window/Window.h"

// For the check of an account's field: blank or an account that takes postings, else the window refuses it with the
// text, which may name what was typed as %1.
inline std::function<bool()> PostingCheck(const Window& window, const Entry& account, const char* refusal) {
    return [&window, &account, text = QString::fromUtf8(refusal)] {
        if (account.Number() == 0 || clsGLAccount().IsGLPostingAccount(account.Text())) return true;
        return window.Refuse(text.contains(u"%1") ? text.arg(account.Text().trimmed()) : text);
    };
}

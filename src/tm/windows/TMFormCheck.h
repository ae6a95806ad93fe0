#pragma once

#include "shared/window/Window.h"
#include "tm/TMInvoiceEdit.h"

// A field that names the template of time and material invoices: once one is posted, nobody could name another.
inline void TakeTMForm(const Window& window, Entry& name) {
    name.As(TMForm).Check([&window, &name] {
        return HasTMForm(name.Text()) ||
               window.Refuse(QStringLiteral("There is no form %1.\nClear the field for the standard form.")
                                 .arg(name.Text()));
    });
}

#pragma once

#include "shared/clsControlInfo.h"
#include "shared/window/Window.h"

// Labels and kinds of the fields that a company adds to its jobs, vendors, customers and employees.
class frmUserFields : public Window {
public:
    frmUserFields();

private:
    void Page(const char* caption, const char* name, FieldArray<QString>& labels, FieldArray<short>& kinds);
    clsControlInfo Information;
};

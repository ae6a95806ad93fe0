#pragma once

#include "shared/window/PickList.h"

// Picks one of all purchase orders; their colours tell how far they are.
class frmPOPick : public PickList {
public:
    static QString Pick(); // the number, or an empty text

private:
    explicit frmPOPick(const QList<QStringList>& rows);
};

// Asks for the job whose categories are to be listed.
class frmPOJobcode : public Window {
public:
    explicit frmPOJobcode(const QString& job);
    QString Job() const { return Code.Text(); }

private:
    Entry& Code = Body().Code("fldJob", QStringLiteral("Job"));
};

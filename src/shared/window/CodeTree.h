#pragma once

#include "shared/window/TypedSearch.h"
#include <QTreeWidget>

class Entry;

// Finds the row of a list whose code or name begins with what is typed there.
class CodeTree : public QTreeWidget {
public:
    using QTreeWidget::QTreeWidget;
    Entry* Typed = nullptr; // takes what is typed instead: there it is seen whether or not it is found
    bool IsTouched = false; // the user has been choosing in it

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    TypedSearch search;
};

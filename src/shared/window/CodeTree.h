#pragma once

#include <QElapsedTimer>
#include <QTreeWidget>

// Finds the row of a list whose code or name begins with what is typed there.
class CodeTree : public QTreeWidget {
public:
    using QTreeWidget::QTreeWidget;
    void keyboardSearch(const QString& typed) override;

private:
    QString sought;
    QElapsedTimer lastTyped;
};

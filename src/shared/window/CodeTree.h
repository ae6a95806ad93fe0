#pragma once

#include <QElapsedTimer>
#include <QTreeWidget>

// Finds the row of a list whose code or name begins with what is typed there.
class CodeTree : public QTreeWidget {
public:
    using QTreeWidget::QTreeWidget;
    void keyboardSearch(const QString& typed) override;
    bool IsTouched = false; // the user has been choosing in it

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    QString sought;
    QElapsedTimer lastTyped;
};

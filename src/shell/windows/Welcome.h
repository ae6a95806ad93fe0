#pragma once

#include <QScrollArea>

class QGridLayout;
class QLabel;
class QToolButton;

// What the main window shows behind the open windows: the company, and a button for each module that opens
// its menu.
class Welcome : public QScrollArea {
public:
    Welcome(QWidget* parent, const QList<QMenu*>& modules);
    void ShowCompany(); // the session's, or that nobody is logged in

protected:
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    void Arrange();
    void Adapt(); // to the font and the colours in force

    QLabel* company;
    QLabel* state;
    QGridLayout* grid;
    QList<QToolButton*> buttons;
};

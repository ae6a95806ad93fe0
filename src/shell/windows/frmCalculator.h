#pragma once

#include <QDialog>

class QLineEdit;
class QPlainTextEdit;

// An adding machine: numbers and + - * / as they are typed, = or Enter for the total, and the tape of it all.
class frmCalculator : public QDialog {
public:
    explicit frmCalculator(QWidget* parent);
    void Key(QChar key);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Apply(QChar next);
    void Show(double value);

    QLineEdit* display;
    QPlainTextEdit* tape;
    QString typed;
    double total = 0;
    QChar pending = u'=';
};

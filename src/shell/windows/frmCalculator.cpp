#include "shell/windows/frmCalculator.h"

#include "shared/window/MainWindow.h"
#include "shell/windows/Shell.h"
#include "shell/windows/frmTW.h"
#include <QClipboard>
#include <QDialog>
#include <QPlainTextEdit>
#include <cmath>

frmCalculator::frmCalculator(QWidget* parent)
    : QDialog(parent, Qt::Tool), display(new QLineEdit(QStringLiteral("0"))), tape(new QPlainTextEdit) {
    setWindowTitle(QStringLiteral("Calculator"));
    auto* column = new QVBoxLayout(this);
    tape->setObjectName(QStringLiteral("txtTape"));
    tape->setReadOnly(true);
    tape->setFocusPolicy(Qt::NoFocus);
    tape->document()->setDefaultTextOption(QTextOption(Qt::AlignRight));
    tape->setMaximumBlockCount(500);
    column->addWidget(tape, 1);
    display->setObjectName(QStringLiteral("txtDisplay"));
    display->setReadOnly(true);
    display->setAlignment(Qt::AlignRight);
    display->setFocusPolicy(Qt::NoFocus);
    column->addWidget(display);
    auto* keys = new QGridLayout;
    column->addLayout(keys);
    const QString captions = QStringLiteral("789/456*123-0.=+");
    for (int i = 0; i < captions.size(); ++i) {
        const QChar key = captions[i];
        auto* button = new QPushButton(key == u'*'   ? QStringLiteral("×")
                                       : key == u'/' ? QStringLiteral("÷")
                                                     : QString(key));
        button->setFocusPolicy(Qt::NoFocus);
        button->setAutoDefault(false);
        button->setMinimumWidth(fontMetrics().averageCharWidth() * 6);
        connect(button, &QPushButton::clicked, this, [this, key] { Key(key); });
        keys->addWidget(button, i / 4, i % 4);
    }
    auto* clear = new QPushButton(QStringLiteral("Clear"));
    clear->setFocusPolicy(Qt::NoFocus);
    clear->setAutoDefault(false);
    connect(clear, &QPushButton::clicked, this, [this] { Key(u'C'); });
    keys->addWidget(clear, 4, 0, 1, 4);
}

void frmCalculator::Show(double value) {
    display->setText(std::isfinite(value) ? QString::number(value, 'g', 14) : QStringLiteral("Error"));
}

void frmCalculator::Key(QChar key) {
    if (key.isDigit() || (key == u'.' && !typed.contains(u'.'))) {
        if (typed.size() < 14) typed += key;
        display->setText(typed);
    } else if (key == u'C') {
        typed.clear();
        total = 0;
        pending = u'=';
        tape->appendPlainText(QStringLiteral("0 C"));
        Show(0);
    } else if (key == u'\b') {
        typed.chop(1);
        display->setText(typed.isEmpty() ? QStringLiteral("0") : typed);
    } else if (QStringLiteral("+-*/=").contains(key)) {
        Apply(key);
    }
}

void frmCalculator::Apply(QChar next) {
    if (!typed.isEmpty()) {
        const double number = typed.toDouble();
        tape->appendPlainText(typed + u' ' + (next == u'=' ? QChar(u' ') : next));
        total = pending == u'+'   ? total + number
                : pending == u'-' ? total - number
                : pending == u'*' ? total * number
                : pending == u'/' ? total / number
                                  : number;
        total = std::round(total * 1e9) / 1e9; // 0.1 + 0.2 is 0.3
        typed.clear();
    }
    pending = next;
    Show(total);
    if (next == u'=') tape->appendPlainText(display->text() + QStringLiteral(" ="));
    if (!std::isfinite(total)) total = 0;
}

void frmCalculator::keyPressEvent(QKeyEvent* event) {
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return Key(u'=');
    case Qt::Key_Backspace:
        return Key(u'\b');
    case Qt::Key_Delete:
        return Key(u'C');
    case Qt::Key_Escape:
        return hide();
    default:
        if (event->matches(QKeySequence::Copy)) return QGuiApplication::clipboard()->setText(display->text());
        if (!event->text().isEmpty()) Key(TypedInNumber(*event)[0].toUpper());
    }
}

void ShowCalculator() {
    static QPointer<frmCalculator> calculator;
    if (!calculator) calculator = new frmCalculator(MainWindow());
    calculator->show();
    calculator->raise();
    calculator->activateWindow();
}

static const Command calculator("mnuCalculator", ShowCalculator);

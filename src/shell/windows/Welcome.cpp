#include "shell/windows/Welcome.h"

#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/window/Colors.h"
#include "shell/windows/ModuleIcon.h"
#include <QMenu>
#include <QScrollArea>
#include <QToolButton>

namespace {

// Enter opens the menu as the space bar does.
class ModuleButton : public QToolButton {
protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return showMenu();
        QToolButton::keyPressEvent(event);
    }
};

} // namespace

Welcome::Welcome(QWidget* parent, const QList<QMenu*>& modules)
    : QScrollArea(parent), company(new QLabel), state(new QLabel), grid(new QGridLayout) {
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus); // a click on it leaves the keyboard with the open window
    setWidgetResizable(true);
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->addStretch(2);
    for (QLabel* label : {company, state}) {
        label->setTextFormat(Qt::PlainText);
        label->setAlignment(Qt::AlignHCenter);
        label->setWordWrap(true);
        column->addWidget(label);
    }
    column->addStretch(1);
    auto* row = new QHBoxLayout;
    row->addStretch();
    row->addLayout(grid);
    row->addStretch();
    column->addLayout(row);
    column->addStretch(3);
    for (QMenu* menu : modules) {
        auto* button = new ModuleButton;
        button->setObjectName(menu->objectName().replace(QStringLiteral("mnu"), QStringLiteral("btn")));
        button->setText(menu->title()
                            .replace(QStringLiteral("&&"), QStringLiteral("\n"))
                            .remove(u'&')
                            .replace(u'\n', QStringLiteral("&&")));
        button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        button->setPopupMode(QToolButton::InstantPopup);
        button->setMenu(menu);
        button->setProperty("menu", menu->objectName());
        buttons.append(button);
    }
    setWidget(page);
    Adapt();
    ShowCompany();
}

void Welcome::ShowCompany() {
    const bool open = !Session().User.isEmpty();
    company->setText(open ? Session().CompanyName : QStringLiteral("Trestlewood"));
    const clsControlInfo& information = ControlInfo();
    state->setText(open ? QStringLiteral("%1 %2 is open in the General Ledger")
                              .arg(QLatin1String(MonthNames[size_t(information.CurrentlyOpenMonth()) % 13]))
                              .arg(information.CurrentlyOpenYear())
                        : QStringLiteral("Accounting and job cost for builders"));
}

void Welcome::Adapt() {
    const int unit = fontMetrics().height();
    QFont large = font();
    large.setPointSizeF(font().pointSizeF() * 1.9);
    company->setFont(large);
    QPalette quiet = palette();
    quiet.setColor(QPalette::WindowText,
                   Mixed(quiet.color(QPalette::WindowText), quiet.color(QPalette::Window), 0.45));
    state->setPalette(quiet);
    grid->setSpacing(unit / 2);
    const QString style =
        QStringLiteral("QToolButton { border: 1px solid palette(mid); border-radius: %1px; padding: %2px; "
                       "background: palette(base); }"
                       "QToolButton:hover:enabled, QToolButton:focus { border-color: palette(highlight); }"
                       "QToolButton:pressed { background: palette(midlight); }"
                       "QToolButton::menu-indicator { image: none; }")
            .arg(unit / 3)
            .arg(unit / 2);
    for (QToolButton* button : buttons) {
        const QColor color = palette().color(QPalette::Active, // also while another window is
                                             button->isEnabled() ? QPalette::Highlight : QPalette::Mid);
        button->setIcon(ModuleIcon(button->property("menu").toString(), color, unit * 2));
        button->setIconSize(QSize(unit * 2, unit * 2));
        button->setFixedSize(fontMetrics().averageCharWidth() * 26, unit * 5);
        button->setStyleSheet(style);
    }
    Arrange();
}

void Welcome::Arrange() {
    if (buttons.isEmpty()) return;
    const int width = buttons.first()->width() + grid->spacing();
    const int columns = std::clamp((viewport()->width() - grid->spacing()) / width, 1, 4);
    for (int i = 0; i < buttons.size(); ++i) grid->addWidget(buttons[i], i / columns, i % columns);
}

void Welcome::resizeEvent(QResizeEvent* event) {
    QScrollArea::resizeEvent(event);
    Arrange();
}

void Welcome::changeEvent(QEvent* event) {
    QScrollArea::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::PaletteChange ||
        event->type() == QEvent::EnabledChange)
        Adapt();
}

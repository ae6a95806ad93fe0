#include "shell/windows/frmTW.h"

#include "shared/Colleagues.h"
#include "shared/Settings.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/NameLabel.h"
#include "shell/clsSecurity.h"
#include "shell/windows/Menus.h"
#include "shell/windows/Shell.h"
#include "shell/windows/Welcome.h"
#include "shell/windows/frmLogin.h"
#include "shell/windows/frmProcessingDate.h"
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenu>
#include <QMenuBar>
#include <QScrollBar>
#include <QSessionManager>
#include <QStatusBar>
#include <QToolButton>

namespace {

const QString StateKey = QStringLiteral("Window/State");
const QString PositionKey = QStringLiteral("Window/Position");

QPointer<frmTW> mainWindow;

QString PlainCaption(const char* caption) {
    return QString::fromUtf8(caption).remove(QRegularExpression(QStringLiteral("&(?!&)"))).trimmed();
}

bool MayUse(const MenuItem& item) {
    const QString access = QString::fromLatin1(item.Access);
    if (!access.isEmpty()) RequirePresentBooks();
    return access.isEmpty() ||
           (access == QLatin1String(ManagerOnly) ? HasManagerAccess(PlainCaption(item.Caption))
                                                 : HasAccess(access));
}

bool IsWork(const MenuItem& item) {
    const auto stands = [&item](const QList<MenuItem>& items) {
        return std::any_of(items.begin(), items.end(),
                           [&item](const MenuItem& each) { return &each == &item; });
    };
    return !stands(FileItems()) && !stands(HelpItems());
}

// Only for a process it asks whether the computer of whoever is in the way has stopped.
bool TakeLock(HeldLock& lock, const Requirements& needs) {
    const QString title = *needs.Title ? QString::fromLatin1(needs.Title) : mainWindow->windowTitle(),
                  refused = (*needs.Refused ? QString::fromLatin1(needs.Refused) + u'\n' : QString()) +
                            QStringLiteral("%1");
    if (needs.IsProcess()) return TakeOrAsk(lock, needs.Lock, refused, title, needs.Override);
    QString reason;
    if (lock.Take(QString::fromLatin1(needs.Lock), {}, {}, &reason)) return true;
    AppMsgBox(refused.arg(reason), InformationIcon, title);
    return false;
}

} // namespace

frmTW* MainWindow() {
    return mainWindow;
}

static const Command changeCompany("mnuChangeCompany", [] { mainWindow->ChangeCompany(); });
static const Command processingDate("mnuProcessingDate", [] {
    frmProcessingDate(frmProcessingDate::Kept).Run();
    mainWindow->Refresh();
});
static const Command password("mnuPassword", [] { frmPassword(Session().Company, Session().User).Run(); });
static const Command exitProgram("mnuExit", [] { mainWindow->close(); });

frmTW::frmTW() : area(new QMdiArea) {
    mainWindow = this;
    setWindowTitle(ProgramTitle);
    setCentralWidget(area);
    SetWorkArea(area);
    MakeMenus();
    MakeStatusLine();
    welcome = new Welcome(area->viewport(), modules);
    area->viewport()->installEventFilter(this);
    // The area keeps the scroll bars of a window that stood out of it.
    const auto fit = [this] {
        welcome->lower(); // below minimized windows, which Qt lowers
        for (const QMdiSubWindow* window : area->subWindowList())
            if (window->isVisible()) return;
        for (QScrollBar* bar : {area->horizontalScrollBar(), area->verticalScrollBar()}) bar->setRange(0, 0);
    };
    connect(area, &QMdiArea::subWindowActivated, this, fit, Qt::QueuedConnection);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    area->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    for (QScrollBar* bar :
         {area->horizontalScrollBar(), area->verticalScrollBar()}) // moves all but the welcome
        connect(bar, &QScrollBar::valueChanged, welcome, [this] { welcome->move(0, 0); });
    connect(qApp, &QApplication::focusChanged, this, &frmTW::FollowFocus);
    connect(qApp, &QGuiApplication::commitDataRequest, this, &frmTW::DesktopEnds);
    RestorePlace();
    Refresh();
}

frmTW::~frmTW() {
    disconnect(area, nullptr, this, nullptr);
    disconnect(qApp, nullptr, this, nullptr);
    SetWorkArea(nullptr);
    SetStatusLine({});
    SetDateQuestion({});
}

// The menus

void frmTW::AddItems(QMenu* menu, const QList<MenuItem>& items) {
    for (const MenuItem& item : items) {
        if (!item.Name) {
            menu->addSeparator();
            continue;
        }
        QAction* action =
            menu->addAction(QString::fromUtf8(item.Caption), this, [this, &item] { Run(item); });
        action->setObjectName(QString::fromLatin1(item.Name));
        action->setData(QVariant::fromValue(&item));
        action->setEnabled(bool(CommandOf(action->objectName())));
    }
}

void frmTW::MakeMenus() {
    QMenuBar* bar = menuBar();
    // The arrow to the menus that have no room is a picture in black on any desktop; a text has the menus' color.
    auto* more = bar->findChild<QToolButton*>();
    more->setIcon({});
    more->setText(QStringLiteral("»"));
    const auto add = [this, bar](const char* name, const char* caption) {
        QMenu* menu = bar->addMenu(QString::fromUtf8(caption));
        menu->installEventFilter(this);
        menu->setObjectName(QString::fromLatin1(name));
        return menu;
    };
    AddItems(add("mnuFile", "&File"), FileItems());
    for (const Menu& module : ModuleMenus()) {
        QMenu* menu = add(module.Name, module.Caption);
        modules.append(menu);
        for (const auto& [caption, items] :
             {std::pair{"&Add/Edit", &module.AddEdit}, std::pair{"&Process", &module.Process},
              std::pair{"&Reports", &module.Reports}})
            if (!items->isEmpty()) AddItems(menu->addMenu(QString::fromUtf8(caption)), *items);
    }
    companyMenus = modules;
    companyMenus.append(add("mnuHousekeeping", "&Housekeeping"));
    AddItems(companyMenus.last(), HousekeepingItems());
    companyMenus.append(add("mnuSupervisor", "System &Supervisor"));
    AddItems(companyMenus.last(), SupervisorItems());
    QMenu* windows = add("mnuWindow", "&Window");
    connect(windows, &QMenu::aboutToShow, this, [this, windows] { ListWindows(windows); });
    AddItems(add("mnuHelp", "H&elp"), HelpItems());
    findChild<QAction*>(QStringLiteral("mnuContents"))->setShortcut(Qt::Key_F1);
}

void frmTW::ListWindows(QMenu* menu) {
    menu->clear();
    const QList<QMdiSubWindow*> open = area->subWindowList();
    const auto arrange = [&](const char* caption, auto work) {
        menu->addAction(QString::fromLatin1(caption), area, work)->setEnabled(!open.isEmpty());
    };
    arrange("&Cascade", &QMdiArea::cascadeSubWindows);
    arrange("&Tile", &QMdiArea::tileSubWindows);
    arrange("Close &All", &QMdiArea::closeAllSubWindows);
    if (!open.isEmpty()) menu->addSeparator();
    int number = 0;
    for (QMdiSubWindow* window : open) {
        const QString title = window->windowTitle().replace(u'&', QStringLiteral("&&"));
        QAction* action = menu->addAction(QStringLiteral("&%1 %2").arg(++number).arg(title), this,
                                          [window] { BringForward(window->widget()); });
        action->setCheckable(true);
        action->setChecked(window == area->activeSubWindow());
    }
}

bool frmTW::Run(const MenuItem& item) {
    bool hasRun = false;
    SayErrors([&] { hasRun = RunCommand(item); }, PlainCaption(item.Caption));
    return hasRun;
}

bool frmTW::RunCommand(const MenuItem& item) {
    const QString name = QString::fromLatin1(item.Name);
    NoteActivity();
    mayExit = false;
    ShowStatus({}); // what the window before it said last
    if (!MayUse(item)) return false;
    if (IsWork(item)) AskForDate();
    if (!ConditionOf(name)) return false;
    const Requirements needs = RequirementsOf(name);
    if (needs.Override && !SupervisorOverride()) return false;
    if (needs.Backup && !OfferBackup(PlainCaption(item.Caption), needs.Override)) return false;
    if (IsWork(item)) AskForDate(); // those questions may have stood there over night
    HeldLock lock;
    if (*needs.Lock && !TakeLock(lock, needs)) return false;
    const QList<Window*> before = OpenWindows();
    CommandOf(name)();
    for (Window* window : OpenWindows()) {
        if (before.contains(window)) continue;
        window->MayUse = [&item] { return MayUse(item); };
        if (lock.IsHeld()) window->Lock = std::move(lock);
    }
    return true;
}

bool RunMenuItem(const char* name) {
    const auto* item = mainWindow->findChild<QAction*>(QString::fromLatin1(name));
    return mainWindow->Run(*item->data().value<const MenuItem*>());
}

// A window that is larger than the area, as on a small screen, follows the keyboard from field to field and from cell
// to cell. What the mouse has pressed stays below it.
void frmTW::FollowFocus() {
    const QWidget *view = area->viewport(), *field = QApplication::focusWidget();
    if (!field || !view->isAncestorOf(field) || QApplication::mouseButtons()) return;
    QRect place = field->rect();
    if (auto* table = qobject_cast<const QAbstractItemView*>(field))
        place = table->visualRect(table->currentIndex()).translated(table->viewport()->pos());
    place.moveTopLeft(field->mapTo(view, place.topLeft()));
    const auto scroll = [](QScrollBar* bar, int from, int length, int room) {
        if (from < 0 || length > room)
            bar->setValue(bar->value() + from - room / 4); // with its label
        else if (from + length > room)
            bar->setValue(bar->value() + from + length - room);
    };
    scroll(area->horizontalScrollBar(), place.x(), place.width(), view->width());
    scroll(area->verticalScrollBar(), place.y(), place.height(), view->height());
}

// The status line

void frmTW::MakeStatusLine() {
    const auto panel = [this](const char* name, int stretch) {
        auto* label = new NameLabel;
        label->setObjectName(QString::fromLatin1(name));
        label->setTextFormat(Qt::PlainText);
        label->setSizePolicy(stretch ? QSizePolicy::Ignored : QSizePolicy::Preferred, QSizePolicy::Preferred);
        label->setMargin(fontMetrics().averageCharWidth() / 2);
        statusBar()->addPermanentWidget(label, stretch);
        return label;
    };
    hint = panel("txtStatus0", 3);
    message = panel("txtStatus1", 2);
    date = panel("txtDate", 0);
    user = panel("txtUser", 0);
    SetStatusLine([this](int number, const QString& text) {
        (number == 0 ? hint : message)->setText(text);
        const int room = date->x(); // of both
        hint->setVisible(!hint->text().isEmpty() || message->sizeHint().width() < room * 2 / 5);
        message->setVisible(!message->text().isEmpty() || hint->sizeHint().width() < room * 3 / 5);
        if (number == 0) FollowFocus(); // each cell of a table has its hint
        Refresh(); // what was done, or a colleague, may have moved the date or the open month
    });
    SetDateQuestion([this] {
        const bool asked = frmProcessingDate::AskIfDue();
        if (asked) Refresh();
        return asked;
    });
}

void frmTW::Refresh() {
    const bool open = !Session().User.isEmpty();
    setWindowTitle(open ? QStringLiteral("%1 - %2").arg(ProgramTitle, Session().CompanyName) : ProgramTitle);
    for (QMenu* menu : std::as_const(companyMenus)) menu->menuAction()->setEnabled(open);
    welcome->setEnabled(open);
    welcome->ShowCompany();
    date->setText(open ? DateText(ControlInfo().SysDate()) : QString());
    user->setText(Session().User);
}

// Entering and leaving a company

bool frmTW::Start(const CommandLine& line) {
    Session().SkipBackup = line.NoBackup;
    if (CheckPassword(line.Company, line.User, line.Password) &&
        EnterCompany(line.Company, line.User, line.Password)) {
        Entered(false);
        return true;
    }
    return LogIn(line); // a shortcut mostly leaves the password out
}

// Whoever wanted another company must not take the open one for it.
void frmTW::StartedAgain(int company) {
    setWindowState(windowState() & ~Qt::WindowMinimized);
    raise();
    activateWindow();
    if (auto* login = dynamic_cast<frmLogin*>(QApplication::activeModalWidget())) {
        login->Propose(company);
        return;
    }
    if (!company || Session().User.isEmpty() || company == Session().Company) return;
    SayErrors([&] {
        QString wanted;
        for (const CompanyEntry& entry : Security().Companies())
            if (entry.Company == company) wanted = entry.Name;
        const QString text =
            wanted.isEmpty()
                ? QStringLiteral("%1 is open here.\n\nThere is no company %2.")
                : QStringLiteral(
                      "%1 is open here.\n\nTo work in %2, choose \"Change Company\" in the menu \"File\".");
        AppMsgBox(text.arg(Session().CompanyName, wanted.isEmpty() ? QString::number(company) : wanted),
                  ExclamationIcon);
    });
}

bool frmTW::LogIn(const CommandLine& wanted) {
    for (;;) {
        frmLogin login;
        if (!login.Propose(wanted.Company, wanted.User)) login.BeginWithPassword();
        if (!login.Run()) return false;
        if (!EnterCompany(login.CompanyNumber(), login.UserName(), login.GivenPassword())) continue;
        Entered(true);
        return true;
    }
}

void frmTW::Entered(bool askForDate) {
    Refresh();
    if (!ControlInfo().Read())
        CommandOf(QStringLiteral("mnuControlInfo"))();
    else if (askForDate)
        frmProcessingDate(frmProcessingDate::Today).Run();
    frmProcessingDate::LoggedIn(askForDate);
    Refresh();
}

bool frmTW::CloseWindows() {
    area->closeAllSubWindows();
    return area->subWindowList().isEmpty();
}

void frmTW::ChangeCompany() {
    frmLogin login;
    if (CloseWindows() && login.Run()) Enter(login.CompanyNumber(), login.UserName(), login.GivenPassword());
}

void frmTW::Enter(int company, const QString& user, const QString& password) {
    if (!CloseWindows()) return;
    if (EnterCompany(company, user, password)) return Entered(true);
    Refresh();
    if (!LogIn()) close();
}

// The desktop asks before it logs its user out, and ends the program when nobody objects. Some let him go back after that.
void frmTW::DesktopEnds(QSessionManager& desktop) {
    mayExit = true;
    if (Session().User.isEmpty() || !desktop.allowsInteraction()) return;
    StartedAgain(0); // its questions are seen
    mayExit = !QApplication::activeModalWidget();
    for (Window* window : OpenWindows())
        if (mayExit && !window->IsAtRest()) {
            window->Close();
            mayExit = !OpenWindows().contains(window);
        }
    if (!mayExit) desktop.cancel();
}

void frmTW::closeEvent(QCloseEvent* event) {
    event->ignore();
    if (!Session().User.isEmpty() && !mayExit &&
        AppMsgBox(QStringLiteral("Exit %1?").arg(ProgramTitle), YesNo | QuestionIcon) != AnswerYes)
        return;
    if (!CloseWindows()) return;
    KeepPlace();
    EndSession();
    event->accept();
    qApp->quit();
}

// Its place on the screen

QSize frmTW::FirstSize(const QSize& screen) const {
    const QSize needed(fontMetrics().averageCharWidth() * 236, fontMetrics().height() * 48);
    const QSize most = screen * 0.85;
    return needed == needed.boundedTo(most) ? QSize(needed.width(), most.height()) : screen;
}

QRect frmTW::Reachable(const QRect& place, const QRect& screen) const {
    const QMargins frame(0, 0, 0, style()->pixelMetric(QStyle::PM_TitleBarHeight));
    const QRect room = screen.marginsRemoved(frame);
    const QSize size = place.size().boundedTo(room.size());
    return {{std::clamp(place.x(), room.x(), room.right() + 1 - size.width()),
             std::clamp(place.y(), room.y(), room.bottom() + 1 - size.height())},
            size};
}

void frmTW::RestorePlace() {
    QList<int> kept;
    for (const QString& number :
         ProgramSettings().value(PositionKey).toString().split(u',', Qt::SkipEmptyParts))
        kept << number.toInt();
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    QRect place({}, FirstSize(screen.size()).boundedTo(screen.size() * 0.85));
    place.moveCenter(screen.center());
    if (kept.size() == 4) {
        place = {kept[0], kept[1], kept[2], kept[3]};
        const QScreen* at = QGuiApplication::screenAt(place.center());
        const auto isSeen = [](const QPoint& corner) { return QGuiApplication::screenAt(corner) != nullptr; };
        if (!isSeen(place.topLeft()) || !isSeen(place.bottomRight()))
            place = Reachable(place, at ? at->availableGeometry() : screen);
    }
    resize(place.size());
    move(place.topLeft());
    const bool needsAll = kept.isEmpty() && FirstSize(screen.size()) == screen.size();
    if (needsAll || ProgramSettings().value(StateKey).toInt() == 2) setWindowState(Qt::WindowMaximized);
}

void frmTW::KeepPlace() {
    if (!isMinimized()) ProgramSettings().setValue(StateKey, isMaximized() ? 2 : 0);
}

void frmTW::moveEvent(QMoveEvent* event) {
    QMainWindow::moveEvent(event);
    if (isVisible() && windowState() == Qt::WindowNoState)
        ProgramSettings().setValue(
            PositionKey, QStringLiteral("%1, %2, %3, %4").arg(x()).arg(y()).arg(width()).arg(height()));
}

void frmTW::resizeEvent(QResizeEvent* event) {
    QMainWindow::resizeEvent(event);
    QMoveEvent moved(pos(), pos());
    moveEvent(&moved);
}

// Esc leads from a menu back to the field, not only to the menu bar, which would take what is typed next.
static void LeaveMenu(QMenu& menu, QWidget& bar) {
    menu.hide();
    QKeyEvent leave(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    if (bar.hasFocus()) QCoreApplication::sendEvent(&bar, &leave);
}

bool frmTW::eventFilter(QObject* object, QEvent* event) {
    if (auto* menu = qobject_cast<QMenu*>(object)) {
        const bool leaves =
            event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape;
        if (leaves) LeaveMenu(*menu, *menu->parentWidget());
        return leaves;
    }
    if (event->type() == QEvent::Resize && object == area->viewport())
        welcome->resize(area->viewport()->size());
    if (event->type() == QEvent::ChildRemoved && object == area->viewport())
        Refresh(); // the window may have changed the open month or the processing date
    return QMainWindow::eventFilter(object, event);
}

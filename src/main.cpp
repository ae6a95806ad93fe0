#include "shared/Messages.h"
#include "shared/Settings.h"
#include "shared/report/window/ReportPreview.h"
#include "shared/window/Dialogs.h"
#include "shell/Companies.h"
#include "shell/Opening.h"
#include "shell/clsSecurity.h"
#include "shell/windows/ModuleIcon.h"
#include "shell/windows/frmCompany.h"
#include "shell/windows/frmTW.h"
#include <QCryptographicHash>
#include <QLocalServer>
#include <QLocalSocket>
#include <QLockFile>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTimer>
#include <cstdio>

namespace {

const char* const Usage =
    "trestlewood [CO=number USER=name PWD=password] [BACKUP=NO]\n\n"
    "CO=, USER=, PWD=  log in without the log-in window\n"
    "BACKUP=NO         skips the backups that processes ask for\n\n"
    "Others on this computer can see what stands on a command line, the password included.\n";

QString ServerName() { // of this user at this desktop only
    const QString desktop = qEnvironmentVariable("DISPLAY", qEnvironmentVariable("WAYLAND_DISPLAY"))
                                .remove(QRegularExpression(QStringLiteral("\\.\\d+$"))); // :0.0 is :0
    const QByteArray number =
        QCryptographicHash::hash((SettingsFolder() + desktop).toUtf8(), QCryptographicHash::Sha256);
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) +
           QStringLiteral("/trestlewood-") + QString::fromLatin1(number.toHex().left(16));
}

// Lets one copy of the program run for a user at a desktop; a second one brings the first one's window forward, and tells
// it which company was asked for. Where that window can't be seen, the log-in tells who is at work.
class SingleCopy {
public:
    explicit SingleCopy(int company);
    bool IsFirst() const { return first; }
    void BringForward(frmTW* window); // whenever another copy is started

private:
    QLocalServer server;
    bool first;
};

SingleCopy::SingleCopy(int company) {
    const QString name = ServerName();
    QLockFile starting(name + QStringLiteral(".lock")); // by one click too many
    starting.tryLock(2000);
    QLocalSocket running;
    running.connectToServer(name);
    first = !running.waitForConnected(2000);
    if (first) {
        QLocalServer::removeServer(name);
        server.setSocketOptions(QLocalServer::UserAccessOption);
        server.listen(name);
    } else if (running.write(QByteArray::number(company)) > 0) {
        running.waitForBytesWritten(2000);
    }
}

void SingleCopy::BringForward(frmTW* window) {
    QObject::connect(&server, &QLocalServer::newConnection, window, [this, window] {
        const std::unique_ptr<QLocalSocket> other(server.nextPendingConnection());
        if (!other->bytesAvailable()) other->waitForReadyRead(500);
        window->StartedAgain(other->readAll().toInt());
    });
}

bool HasCompany() {
    if (Security().Companies().isEmpty()) RegisterSampleCompanies();
    return !Security().Companies().isEmpty() || frmNewCompany().Run();
}

} // namespace

int main(int argumentCount, char** arguments) {
    for (int i = 1; i < argumentCount; ++i)
        if (qstrcmp(arguments[i], "--help") == 0) return std::fputs(Usage, stdout) < 0;
    QLocale::setDefault(QLocale(QLocale::English, QLocale::UnitedStates)); // calendars too, on any computer
    // A Wayland desktop tells its own windows neither where they stand nor that their user logs out.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "xcb;wayland");
    Application application(argumentCount, arguments);
    QApplication::setApplicationName(ProgramTitle);
    QApplication::setApplicationVersion(QStringLiteral(TW_VERSION));
    QApplication::setWindowIcon(ModuleIcon(QStringLiteral("mnuJC"), QColor(0x2f, 0x6f, 0x5e), 64));
    const Dialogs dialogs;
    const ReportDesk reports;

    const CommandLine line = ReadCommandLine(QApplication::arguments().mid(1));
    SingleCopy copy(line.Company);
    if (!copy.IsFirst()) return 0;
    QString problem;
    if (!SayErrors([&] { problem = Security().Open(); })) return 0;
    if (!problem.isEmpty()) {
        AppMsgBox(problem, StopIcon);
        return 1;
    }
    try {
        if (!HasCompany()) return 0;
    } catch (const DatabaseError& error) {
        AppMsgBox(error.Text(), StopIcon);
        return 1;
    }

    frmTW window;
    copy.BringForward(&window);
    window.show();
    QTimer::singleShot(0, &window, [&window, &line] {
        bool started = false;
        SayErrors([&] { started = window.Start(line); });
        if (!started) QApplication::quit();
    });
    return QApplication::exec();
}

#include "shell/windows/SingleCopy.h"

#include "shell/Settings.h"
#include <QCryptographicHash>
#include <QLocalSocket>
#include <QtWidgets>

namespace {

QString LockName() {
    QDir().mkpath(SettingsFolder());
    return SettingsFolder() + QStringLiteral("/running");
}

QString ServerName() { // of this user only
    const QByteArray folder = QCryptographicHash::hash(SettingsFolder().toUtf8(), QCryptographicHash::Sha256);
    return QStringLiteral("trestlewood-") + QString::fromLatin1(folder.toHex().left(16));
}

} // namespace

SingleCopy::SingleCopy() : lock(LockName()) {
    lock.setStaleLockTime(0);
    first = lock.tryLock(0) || lock.error() != QLockFile::LockFailedError;
    if (first) {
        QLocalServer::removeServer(ServerName());
        server.setSocketOptions(QLocalServer::UserAccessOption);
        server.listen(ServerName());
    } else {
        QLocalSocket running;
        running.connectToServer(ServerName());
        running.waitForConnected(2000);
    }
}

void SingleCopy::BringForward(QWidget* window) {
    QObject::connect(&server, &QLocalServer::newConnection, window, [this, window] {
        delete server.nextPendingConnection();
        window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
        window->raise();
        window->activateWindow();
    });
}

#include "app/shell/FirstStart.h"

#include "platform/base/Log.h"

#include <QDataStream>
#include <QDeadlineTimer>
#include <QLocalSocket>
#include <QStandardPaths>
#include <QThread>

static constexpr int MostMilliseconds = 5000, MillisecondsBetweenTries = 20;

/// Returns the socket's path, in a folder that only the user can access.
static QString socketPath() {
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/velmora-pro" +
           qEnvironmentVariable("DISPLAY");
}

FirstStart::FirstStart() : _lock(socketPath() + ".lock") {
    _lock.setStaleLockTime(0); // the lock is valid as long as its process lives
    connect(&_server, &QLocalServer::newConnection, this, &FirstStart::receive);
    begin();
}

/// Becomes the running editor, unless there is one.
void FirstStart::begin() {
    if (!_lock.tryLock())
        return;
    QLocalServer::removeServer(socketPath()); // left behind by an editor that crashed
    _server.setSocketOptions(QLocalServer::UserAccessOption);
    if (!_server.listen(socketPath()))
        qCWarning(platform::logger) << "Later starts can't reach this one:" << _server.errorString();
}

void FirstStart::receive() {
    QLocalSocket *socket = _server.nextPendingConnection();
    connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
    connect(socket, &QLocalSocket::readyRead, this, [this, socket] {
        QDataStream stream(socket);
        stream.startTransaction();
        QStringList paths;
        stream >> paths;
        if (!stream.commitTransaction())
            return;
        socket->write("ok");
        socket->flush();
        Q_EMIT came(paths);
    });
}

/// Returns whether the running editor has taken the files.
static bool areTaken(const QStringList &paths, const QDeadlineTimer &end) {
    QLocalSocket socket;
    socket.connectToServer(socketPath());
    if (!socket.waitForConnected(int(end.remainingTime())))
        return false;
    QDataStream stream(&socket);
    stream << paths;
    return socket.waitForReadyRead(int(end.remainingTime()));
}

bool FirstStart::handOver(const QStringList &paths) {
    const QDeadlineTimer end(MostMilliseconds);
    while (!isThis() && !end.hasExpired()) {
        if (areTaken(paths, end))
            return true;
        // The other editor doesn't listen yet, or is ending.
        QThread::msleep(MillisecondsBetweenTries);
        begin();
    }
    return false;
}

#include "moc_FirstStart.cpp"

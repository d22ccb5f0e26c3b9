#pragma once

#include <QLocalServer>
#include <QLockFile>

/// One editor runs for each user and screen: a later start of the program has it open the files, and ends.
class FirstStart : public QObject {
    Q_OBJECT
public:
    FirstStart();

    /// No: an editor runs already.
    bool isThis() const { return _lock.isLocked(); }

    /// From a later start: has the editor that runs open files, or come to the front if there are none. No:
    /// it doesn't answer.
    static bool handOver(const QStringList &paths);

Q_SIGNALS:
    void came(const QStringList &paths);

private:
    void receive();

    QLockFile _lock;
    QLocalServer _server;
};

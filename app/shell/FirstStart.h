#pragma once

#include <QLocalServer>
#include <QLockFile>

/// Makes sure that only one editor runs for each user and screen. A program that is started later passes its
/// files to the running editor, and ends.
class FirstStart : public QObject {
    Q_OBJECT
public:
    FirstStart();

    /// Returns false if an editor is already running.
    bool isThis() const { return _lock.isLocked(); }

    /// Called by a later start: has the running editor open the files, or come to the front if there are
    /// none. Returns false if that editor has ended, which makes this one the first, or doesn't answer.
    bool handOver(const QStringList &paths);

Q_SIGNALS:
    void came(const QStringList &paths);

private:
    void begin();
    void receive();

    QLockFile _lock;
    QLocalServer _server;
};

#pragma once

#include "platform/events/Threads.h"

#include <QElapsedTimer>
#include <QTimer>
#include <deque>
#include <memory>

class QMTaskController;

/// Limits how many files are read at once, so that hundreds can be opened together: as many as there are
/// cores, but only one from a removable disk. No thread waits for its turn. Use it on the main thread.
class QMReadingQueue {
public:
    static QMReadingQueue &shared();

    /// Calls `read` on a worker when it is the file's turn, or `cancelled` if the task was cancelled before.
    void add(const QString &path, const std::shared_ptr<QMTaskController> &task, const platform::Job &read,
             const platform::Job &cancelled);

private:
    struct Waiting {
        std::shared_ptr<QMTaskController> task;
        platform::Job read;
        platform::Job cancelled;
        QElapsedTimer since;
        bool isShown = false;
    };

    QMReadingQueue();
    void startNext();
    void lookAtWaiting();

    std::deque<Waiting> _waiting;
    int _running = 0;
    int _most = 1; ///< how many files may be read at once, as decided by the first one
    QTimer _timer; ///< runs while files are waiting
};

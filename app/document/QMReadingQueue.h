#pragma once

#include "platform/events/Threads.h"

#include <QElapsedTimer>
#include <QTimer>
#include <deque>
#include <memory>

class QMTaskController;

/// Reads files: as many at once as there are cores, so that hundreds may be opened together, and from a disk
/// that can be taken out one after the other. No thread waits for its turn. The main thread's.
class QMReadingQueue {
public:
    static QMReadingQueue &shared();

    /// The file is read on a worker, unless its task is cancelled before its turn comes.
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
    int _most = 1; ///< at once, as the first of them wants it
    QTimer _timer; ///< while something waits
};

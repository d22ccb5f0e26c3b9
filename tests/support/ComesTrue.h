#pragma once

#include <QCoreApplication>
#include <QElapsedTimer>

/// Runs the event loop until the condition is true. Returns false if that takes longer than the given time.
template <class Condition> bool comesTrue(const Condition &condition, double seconds = 10) {
    QElapsedTimer time;
    time.start();
    while (double(time.elapsed()) < seconds * 1000) {
        if (condition()) // which may change something, so that it isn't true twice
            return true;
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    }
    return condition();
}

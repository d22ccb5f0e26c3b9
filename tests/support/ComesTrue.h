#pragma once

#include <QCoreApplication>
#include <QElapsedTimer>

/// Runs the event loop until the condition is true. Returns false if that takes longer than the given time.
template <class Condition> bool comesTrue(const Condition &condition, double seconds = 10) {
    QElapsedTimer time;
    time.start();
    while (!condition() && double(time.elapsed()) < seconds * 1000)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    return condition();
}

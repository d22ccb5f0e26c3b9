#pragma once

#include <QCoreApplication>
#include <QElapsedTimer>

/// Runs the event loop until it is so. No: not within ten seconds.
template <class Condition> bool comesTrue(const Condition &condition) {
    QElapsedTimer time;
    time.start();
    while (!condition() && time.elapsed() < 10000)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    return condition();
}

#include "platform/desktop/Refresh.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <QPointer>

namespace platform {

constexpr qint64 ShortestPause = 50; // ms

Refresh &Refresh::shared() {
    static QPointer<Refresh> refresh;
    if (!refresh)
        refresh = new Refresh(QCoreApplication::instance());
    return *refresh;
}

Refresh::Refresh(QObject *parent) : QObject(parent) {
    _wakeUp.setSingleShot(true);
    _wakeUp.setTimerType(Qt::PreciseTimer);
    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this,
            &Refresh::beforeSleep);
}

void Refresh::beforeSleep() {
    if (_sinceLast.isValid() && !_sinceLast.hasExpired(ShortestPause - 1)) {
        // The end of the timer wakes the event loop, which then calls this function again.
        if (!_wakeUp.isActive())
            _wakeUp.start(int(ShortestPause - _sinceLast.elapsed()));
        return;
    }
    _sinceLast.start();
    Q_EMIT due();
}

} // namespace platform

#include "moc_Refresh.cpp"

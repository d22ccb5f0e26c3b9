#pragma once

#include "platform/events/ClockTimer.h"
#include "platform/system/WakeupDates.h"

/// Has the editor run when a planned recording is due. The editor starts this program again whenever its
/// dates have changed, and each login does: it then takes the place of the one that runs, whose desktop may
/// be gone.
class QMVelmoraScheduler : public QObject {
    Q_OBJECT
public:
    /// Planned times of day are those of a time zone: the dates are right there, and elsewhere the editor has
    /// to tell new ones. Empty: any.
    explicit QMVelmoraScheduler(const QByteArray &timeZone);

    /// Ends the one that runs. No: it doesn't go.
    bool takeItsPlace();
    /// Starts the editor if it is needed now, and waits for when it is needed next. No: it never is.
    bool reloadAndArmTimer();

private:
    void ensureMainAppRunning();

    const QByteArray _timeZone;
    QLockFile _lock;
    platform::ClockTimer _timer;
    bool _hasAskedForDates = false;
};

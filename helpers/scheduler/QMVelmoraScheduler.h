#pragma once

#include "platform/events/ClockTimer.h"
#include "platform/system/WakeupDates.h"

/// Starts the editor when a planned recording is due. The editor runs this program each time its dates have
/// changed, and each login does, too. A new process replaces the one that is running, whose desktop may have
/// ended.
class QMVelmoraScheduler : public QObject {
    Q_OBJECT
public:
    /// Planned times of day refer to a time zone. In any other zone the stored dates are wrong, and the
    /// editor has to write new ones. If timeZone is empty, the dates are valid everywhere.
    explicit QMVelmoraScheduler(const QByteArray &timeZone);

    /// Ends the running scheduler. Returns false if it doesn't end.
    bool replaceRunning();
    /// Starts the editor if it is needed now, and sets the timer for the next time. Returns false if no
    /// more recordings are planned.
    bool reloadAndArmTimer();

private:
    void ensureMainAppRunning();

    const QByteArray _timeZone;
    QLockFile _lock;
    platform::ClockTimer _timer;
    bool _hasAskedForDates = false;
};

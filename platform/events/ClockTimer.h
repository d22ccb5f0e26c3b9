#pragma once

#include <QDateTime>
#include <QObject>

namespace platform {

/// A timer for a date and time, however far ahead. It counts while the machine sleeps, too.
class ClockTimer : public QObject {
    Q_OBJECT
public:
    ClockTimer();
    ~ClockTimer() override;

    void start(const QDateTime &moment); ///< replaces the moment that was set before
    void stop();

Q_SIGNALS:
    /// Emitted when the moment has come, or earlier if somebody has set the clock, so that the receiver can
    /// check the time again. The timer stops in both cases.
    void timeout();

private:
    void tell();

    const int _file;
};

} // namespace platform

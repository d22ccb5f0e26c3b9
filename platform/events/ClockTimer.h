#pragma once

#include <QDateTime>
#include <QObject>

namespace platform {

/// Waits for a moment as the clock tells it, however far away that is, and while the machine sleeps.
class ClockTimer : public QObject {
    Q_OBJECT
public:
    ClockTimer();
    ~ClockTimer() override;

    void start(const QDateTime &moment); ///< instead of what it waited for
    void stop();

Q_SIGNALS:
    /// It has come. Or somebody has set the clock: who waits looks at that again. Either ends the waiting.
    void timeout();

private:
    void tell();

    const int _file;
};

} // namespace platform

#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>

namespace platform {

/// Signals when views should update: each time the event loop is about to sleep, but at most every 50 ms. So
/// nobody has to announce small changes, and nothing happens while the program is idle.
class Refresh : public QObject {
    Q_OBJECT
public:
    static Refresh &shared();

Q_SIGNALS:
    /// Emitted between two events, where nobody catches exceptions: a slot must not throw.
    void due();

private:
    explicit Refresh(QObject *parent);
    void beforeSleep();

    QElapsedTimer _sinceLast;
    QTimer _wakeUp;
};

} // namespace platform

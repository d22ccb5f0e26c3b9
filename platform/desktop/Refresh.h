#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>

namespace platform {

/// Says when it is time to show what may have changed: each time the event loop is about to sleep, but at
/// most every 50 ms. Nobody has to tell what did change, and nothing happens while the program is at rest.
class Refresh : public QObject {
    Q_OBJECT
public:
    static Refresh &shared();

Q_SIGNALS:
    /// Comes from between two events, where nobody catches: a slot lets no exception out.
    void due();

private:
    explicit Refresh(QObject *parent);
    void beforeSleep();

    QElapsedTimer _sinceLast;
    QTimer _wakeUp;
};

} // namespace platform

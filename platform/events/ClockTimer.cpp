#include "platform/events/ClockTimer.h"

#include "platform/base/Log.h"

#include <QSocketNotifier>
#include <algorithm>
#include <sys/timerfd.h>
#include <unistd.h>

namespace platform {

ClockTimer::ClockTimer() : _file(timerfd_create(CLOCK_REALTIME, TFD_NONBLOCK | TFD_CLOEXEC)) {
    if (_file < 0) {
        qCWarning(logger) << "There is no timer for the clock:" << qt_error_string();
        return;
    }
    connect(new QSocketNotifier(_file, QSocketNotifier::Read, this), &QSocketNotifier::activated, this,
            &ClockTimer::tell);
}

ClockTimer::~ClockTimer() {
    qDeleteAll(findChildren<QSocketNotifier *>());
    close(_file);
}

void ClockTimer::start(const QDateTime &moment) {
    // A value of 0 would stop the timer.
    const int64_t milliseconds = std::max<int64_t>(moment.toMSecsSinceEpoch(), 1);
    const itimerspec time = {
        .it_interval = {},
        .it_value = {.tv_sec = milliseconds / 1000, .tv_nsec = milliseconds % 1000 * 1'000'000}};
    if (timerfd_settime(_file, TFD_TIMER_ABSTIME | TFD_TIMER_CANCEL_ON_SET, &time, nullptr) != 0)
        qCWarning(logger) << "Can't wait for" << moment << ':' << qt_error_string();
}

void ClockTimer::stop() {
    const itimerspec none = {};
    timerfd_settime(_file, 0, &none, nullptr);
}

void ClockTimer::tell() {
    uint64_t times = 0;
    const auto size = read(_file, &times, sizeof times);
    if (size < 0 && errno == EAGAIN)
        return; // the timer was stopped meanwhile
    stop();
    Q_EMIT timeout();
}

} // namespace platform

#include "moc_ClockTimer.cpp"

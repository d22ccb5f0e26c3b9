#include "app/recording/QMTimerController.h"

#include "platform/base/Dates.h"
#include "platform/system/UserDefaults.h"

#include <QLocale>
#include <cmath>
#include <ctime>

using platform::Settings;
using platform::UserDefaults;

static double secondsSinceStart() {
    timespec time = {};
    clock_gettime(CLOCK_BOOTTIME, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

PlannedMoment PlannedMoment::at(const QDateTime &date) {
    PlannedMoment moment;
    moment._date = date;
    return moment;
}

PlannedMoment PlannedMoment::after(double seconds) {
    PlannedMoment moment;
    moment._end = secondsSinceStart() + seconds;
    return moment;
}

double PlannedMoment::secondsLeft() const {
    return _date.isValid() ? double(QDateTime::currentDateTimeUtc().msecsTo(_date)) / 1000
                           : _end - secondsSinceStart();
}

/// Loads the last settings. Dates are moved so that the start is soon and the length stays the same.
QMTimerController::QMTimerController() {
    const UserDefaults &defaults = UserDefaults::standard();
    QVariantMap first = defaults.value("QMStartTimer2").toMap(),
                last = defaults.value("QMStopTimer2").toMap();
    const int64_t length = first["date"].toDateTime().msecsTo(last["date"].toDateTime());
    const QDateTime soon =
        platform::roundedDate(QDateTime::currentDateTime(), int(defaults.integer("QMDateRounding")));
    first["date"] = soon;
    last["date"] = soon.addMSecs(length);
    start.setValues(first);
    stop.setValues(last);
}

QMTimerController::~QMTimerController() {
    UserDefaults::standard().setValue("QMStartTimer2", start.values());
    UserDefaults::standard().setValue("QMStopTimer2", stop.values());
}

double QMTimerController::secondsOf(const QVariant &count, const QVariant &unit) {
    return count.toDouble() * (unit.toInt() == 2 ? 3600 : unit.toInt() == 1 ? 60 : 1);
}

PlannedMoment QMTimerController::momentOf(const Settings &settings) {
    return typeOf(settings) == AtDate
               ? PlannedMoment::at(settings.value("date").toDateTime())
               : PlannedMoment::after(secondsOf(settings.value("after"), settings.value("unit")));
}

float QMTimerController::peakOf(const Settings &settings) {
    return float(std::pow(10, settings.value("threshold").toDouble() / 20));
}

/// Returns the text for one end of a recording. Sound and silence are told differently at each.
QString QMTimerController::textFor(const Settings &settings, const QString &onLevel) {
    if (typeOf(settings) == OnLevel)
        return onLevel;
    if (typeOf(settings) == After) {
        const int unit = settings.value("unit").toInt(), count = settings.value("after").toInt();
        return (unit == 2 ? tr("after %1 h") : unit == 1 ? tr("after %1 min") : tr("after %1 s")).arg(count);
    }
    if (typeOf(settings) != AtDate)
        return {};
    const QDateTime date = settings.value("date").toDateTime().toLocalTime();
    const QString time = QLocale().toString(date.time(), platform::timeFormat());
    return date.date() == QDate::currentDate()
               ? tr("at %1").arg(time)
               : tr("at %1 on %2").arg(time, QLocale().toString(date.date(), platform::dateFormat()));
}

QString QMTimerController::startText() const {
    return textFor(start, tr("on sound over %1 dB").arg(start.value("threshold").toDouble()));
}

QString QMTimerController::stopText() const {
    return textFor(stop, tr("after %1 s of silence").arg(stop.value("duration").toDouble()));
}

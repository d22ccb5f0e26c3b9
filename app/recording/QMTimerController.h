#pragma once

#include "platform/desktop/Settings.h"

#include <QDateTime>

/// A moment to come: a date, which the clock tells, or some time from now. That passes also while the machine
/// sleeps, and whatever happens to the clock.
class PlannedMoment {
public:
    static PlannedMoment at(const QDateTime &date);
    static PlannedMoment after(double seconds);
    double secondsLeft() const; ///< 0 or less: it has come

private:
    QDateTime _date;
    double _end = 0; ///< where there is no date: seconds since the machine was started
};

/// When a recording begins and ends, as the user last set it. It is kept at the end of its life.
class QMTimerController {
public:
    enum Type { ByHand, AtDate, After, OnLevel }; ///< "type"

    QMTimerController();
    ~QMTimerController();
    QMTimerController(const QMTimerController &) = delete;
    QMTimerController &operator=(const QMTimerController &) = delete;

    platform::DictionarySettings start, stop;

    static Type typeOf(const platform::Settings &settings) { return Type(settings.value("type").toInt()); }
    /// So many seconds (0), minutes (1) or hours (2), as settings hold them.
    static double secondsOf(const QVariant &count, const QVariant &unit);
    /// For both types that have one.
    static PlannedMoment momentOf(const platform::Settings &settings);
    /// "threshold" as a sample.
    static float peakOf(const platform::Settings &settings);
};

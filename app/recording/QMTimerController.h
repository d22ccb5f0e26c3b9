#pragma once

#include "platform/desktop/Settings.h"

#include <QCoreApplication>
#include <QDateTime>

/// A moment in the future: a date by the clock, or a delay from now. Delays go on while the machine sleeps,
/// and don't change with the clock.
class PlannedMoment {
public:
    static PlannedMoment at(const QDateTime &date);
    static PlannedMoment after(double seconds);
    double secondsLeft() const; ///< 0 or less once the moment has come

private:
    QDateTime _date;
    double _end = 0; ///< for a delay: the end in seconds since the machine was started
};

/// The settings for beginning and ending a recording. Its destructor stores them for the next time.
class QMTimerController {
    Q_DECLARE_TR_FUNCTIONS(QMTimerController)
public:
    enum Type { ByHand, AtDate, After, OnLevel }; ///< "type"

    QMTimerController();
    ~QMTimerController();
    QMTimerController(const QMTimerController &) = delete;
    QMTimerController &operator=(const QMTimerController &) = delete;

    platform::DictionarySettings start, stop;

    /// Return when a recording begins or ends by itself, as a part of a sentence such as "after 60 min". The
    /// text is empty if the user does it.
    QString startText() const;
    QString stopText() const;

    static Type typeOf(const platform::Settings &settings) { return Type(settings.value("type").toInt()); }
    /// Converts a setting's number of seconds (unit 0), minutes (1) or hours (2) to seconds.
    static double secondsOf(const QVariant &count, const QVariant &unit);
    /// Returns the moment for the types AtDate and After.
    static PlannedMoment momentOf(const platform::Settings &settings);
    /// Returns the setting "threshold" as a sample value.
    static float peakOf(const platform::Settings &settings);

private:
    static QString textFor(const platform::Settings &settings, const QString &onLevel);
};

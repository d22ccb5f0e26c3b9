#pragma once

#include "app/recording/QMSoundRecorder.h"
#include "app/recording/QMTimerController.h"
#include "platform/events/ClockTimer.h"

#include <QTimer>

class QMScheduleController;

/// One planned recording, from a few seconds before its beginning until it is saved, or opened in a window.
/// It works without a user and never loses anything. Problems are reported, but don't stop the recording.
class PlannedRecording : public QObject {
    Q_OBJECT
public:
    /// Begins to listen, so that the recording will have its very first frame. With `wasInterrupted`, it
    /// continues a recording that ended with another editor.
    PlannedRecording(const QVariantMap &schedule, const QDateTime &start, bool wasInterrupted = false);

    static double secondsOf(const QVariantMap &schedule); ///< the planned length
    static QMSoundQuality qualityOf(const QVariantMap &schedule);

    const QVariantMap &schedule() const { return _schedule; }
    const QDateTime &start() const { return _start; }
    bool hasBegun() const { return _task != nullptr; }
    /// False while it is being saved.
    bool isRecording() const { return hasBegun() && _recorder.isRecording(); }
    void stop(); ///< keeps the recording made so far
    /// Stops as well, but doesn't open the recording if it is completely saved.
    void finishToQuit();

Q_SIGNALS:
    void changed();           ///< the recording has begun, or is being saved
    void ended(bool isSaved); ///< false if it couldn't be saved at the planned place, and is open in a window

private:
    void listen();
    void begin();
    void tellLate() const;
    void update();
    void tellProblem();
    void takeEnded(const std::shared_ptr<Take> &take, const std::optional<platform::Error> &error);
    void save(const std::shared_ptr<Take> &take);
    void saved(const Take &take, const platform::Result<QString> &path);
    void open(const Take &take, const QString &path = {}) const;
    QString name() const;
    QVariantMap metadata() const;

    const QVariantMap _schedule;
    const QDateTime _start;
    const bool _wasInterrupted;
    QMSoundRecorder _recorder;
    platform::ClockTimer _clock; ///< runs until the recording begins
    QTimer _update;              ///< runs during the recording
    std::shared_ptr<QMScheduleController> _task;
    PlannedMoment _end;
    double _seconds = 0;           ///< the seconds that remain when the recording begins
    double _secondsMissed = 0;     ///< the time from then on until the input was first heard
    std::optional<int64_t> _frame; ///< the input's frame at the last update
    bool _hasToldProblem = false;  ///< whether the user knows of a problem with the input
    bool _isQuitting = false;
};

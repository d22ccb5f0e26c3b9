#pragma once

#include "app/recording/QMSoundRecorder.h"
#include "app/recording/QMTimerController.h"
#include "platform/events/ClockTimer.h"

#include <QTimer>

class QMScheduleController;

/// One planned recording, from a few seconds before it begins until it is in its file, or else in a window:
/// it needs nobody, and nothing of it gets lost. What goes wrong is told to the user, and it goes on.
class PlannedRecording : public QObject {
    Q_OBJECT
public:
    /// Listens from now on, so that it has its very first frame. Or goes on with what the end of another
    /// editor has interrupted.
    PlannedRecording(const QVariantMap &schedule, const QDateTime &start, bool wasInterrupted = false);

    static double secondsOf(const QVariantMap &schedule); ///< its length
    static QMSoundQuality qualityOf(const QVariantMap &schedule);

    const QVariantMap &schedule() const { return _schedule; }
    const QDateTime &start() const { return _start; }
    bool hasBegun() const { return _task != nullptr; }
    bool isRecording() const { return hasBegun() && _recorder.isRecording(); } ///< not yet saving
    void stop();                                                               ///< keeps what there is
    /// The same, but what is wholly in its file isn't opened any more.
    void finishToQuit();

Q_SIGNALS:
    void changed();           ///< it has begun, or is being saved
    void ended(bool isSaved); ///< No: it could not be saved where the user wanted it, and is open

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
    platform::ClockTimer _clock; ///< until it begins
    QTimer _update;              ///< from then on
    std::shared_ptr<QMScheduleController> _task;
    PlannedMoment _end;
    double _seconds = 0;          ///< that are left when it begins
    double _secondsMissed = 0;    ///< from then on, until the input is there
    bool _hasToldProblem = false; ///< of the input
    bool _isQuitting = false;
};

#pragma once

#include "app/shell/QMVelmoraApplication.h"
#include "platform/events/ClockTimer.h"
#include "platform/events/Notifications.h"
#include "platform/system/WakeupDates.h"

#include <optional>
#include <vector>

class PlannedRecording;

/// Manages planned recordings: the list of schedules in the user defaults, and the recordings that are
/// running.
///
/// A schedule is a map. "date" is its first start, and "repeat" tells how it is repeated. "duration" counts
/// seconds, minutes or hours, as "durationUnit" tells. "device", "deviceSettings", "rate", "depth" and
/// "configuration" describe the recording, and "path", "fileName", "formatName", "formatSettings" and
/// "overwrite" its file. Without a path, the recording is opened instead of saved.
class QMRecordingScheduler : public QObject, public QuitGuard {
    Q_OBJECT
public:
    static QMRecordingScheduler &sharedInstance();
    ~QMRecordingScheduler() override;

    enum Repeat { Once, Daily, Weekly, Monthly }; ///< "repeat"
    /// Returns the first start that isn't before a moment, in the machine's current time zone. For a schedule
    /// without repetition, it may be before the moment. The date is invalid if the schedule has none.
    static QDateTime nextDateForSchedule(const QVariantMap &schedule,
                                         const QDateTime &moment = QDateTime::currentDateTime());
    static bool isOver(const QVariantMap &schedule);

    /// Is told the dates at which the editor has to be running.
    using WakeUps = std::function<platform::Result<>(const QVariantList &dates)>;
    /// Begins to record planned recordings, and reports those that were missed.
    void start(const WakeUps &wakeUps);
    /// Does the same for an editor without a window, which quits by itself when no recording is due soon.
    void startHidden(const WakeUps &wakeUps);

    std::vector<QVariantMap> schedule() const;
    void setSchedule(const std::vector<QVariantMap> &schedules);
    void cleanSchedules(); ///< removes past schedules, if the user has chosen that
    QVariantMap newSchedule() const;

    /// Returns the running recording of a schedule, or null.
    PlannedRecording *scheduleIsRecording(const QVariantMap &schedule) const;

    bool holdsQuit() const override;
    void askToQuit(const Answer &mayQuit) override;

Q_SIGNALS:
    void changed(); ///< the list or the running recordings

private:
    QMRecordingScheduler();
    void followSchedules(const platform::Notice &);
    void updateTimers();
    void prepareStarts(const std::vector<QVariantMap> &schedules, const QDateTime &after,
                       const QDateTime &until);
    void prepare(const QVariantMap &schedule, const QDateTime &start, bool wasInterrupted = false);
    void noteRunning() const;
    void resumeInterrupted();
    void recordingEnded(PlannedRecording *recording, bool isSaved);
    void updateLaunchd();
    void tellMissed();
    void tellMissed(const QVariantMap &schedule, const QDateTime &date);
    void keepRunning();
    std::vector<QVariantMap> dueSoon();
    void askAboutNext(std::vector<QVariantMap> due, const Answer &mayQuit);
    void stopAll(const Answer &mayQuit);

    WakeUps _wakeUps; ///< empty before start()
    platform::PlannedRecordingsLock _lock;
    platform::ClockTimer _timer;
    std::vector<QVariantMap> _known; ///< the list at the last update
    QDateTime _preparedUntil;        ///< starts before this date have been prepared
    std::vector<std::unique_ptr<PlannedRecording>> _recordings;
    struct Running;
    std::unique_ptr<Running> _running;        ///< exists while something is being recorded, or will be soon
    std::optional<QVariantList> _wakeUpDates; ///< as told last
    std::vector<Answer> _leaving;             ///< wait until all recordings are saved
    bool _canQuit = true;                     ///< false after a recording couldn't be saved
};

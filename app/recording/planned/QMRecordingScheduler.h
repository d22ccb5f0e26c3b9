#pragma once

#include "app/shell/QMVelmoraApplication.h"
#include "platform/events/ClockTimer.h"
#include "platform/events/Notifications.h"
#include "platform/system/WakeupDates.h"

#include <optional>
#include <vector>

class PlannedRecording;

/// The planned recordings: a list of schedules in the user defaults, and those that run now.
///
/// A schedule is a map: "date" is its first start and "repeat" how it goes on; "duration" counts
/// "durationUnit"s, which are seconds, minutes or hours. "device", "deviceSettings", "rate", "depth" and
/// "configuration" are recorded; "path", "fileName", "formatName", "formatSettings" and "overwrite" say where
/// to. Without a path the recording is opened.
class QMRecordingScheduler : public QObject, public QuitGuard {
    Q_OBJECT
public:
    static QMRecordingScheduler &sharedInstance();
    ~QMRecordingScheduler() override;

    enum Repeat { Once, Daily, Weekly, Monthly }; ///< "repeat"
    /// The first start that isn't earlier than a moment, by the calendar of where the machine is now; that of
    /// a schedule without repetition may be. Not valid: it has no date.
    static QDateTime nextDateForSchedule(const QVariantMap &schedule,
                                         const QDateTime &moment = QDateTime::currentDateTime());
    static bool isOver(const QVariantMap &schedule);

    /// Hears at which moments the editor has to run.
    using WakeUps = std::function<platform::Result<>(const QVariantList &dates)>;
    /// Records from now on what is planned. What was missed before is told.
    void start(const WakeUps &wakeUps);
    /// The editor has no window, and ends by itself when nothing is to be recorded soon.
    void startHidden(const WakeUps &wakeUps);

    std::vector<QVariantMap> schedule() const;
    void setSchedule(const std::vector<QVariantMap> &schedules);
    void cleanSchedules(); ///< takes out what is over, if the user wants that
    QVariantMap newSchedule() const;

    /// Null: it doesn't record now.
    PlannedRecording *scheduleIsRecording(const QVariantMap &schedule) const;

    bool holdsQuit() const override;
    void askToQuit(const Answer &mayQuit) override;

Q_SIGNALS:
    void changed(); ///< the list, or what is recorded

private:
    QMRecordingScheduler();
    void followSchedules(const platform::Notice &);
    void updateTimers();
    void prepareStarts(const std::vector<QVariantMap> &schedules, const QDateTime &after);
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

    WakeUps _wakeUps; ///< empty: it hasn't been started
    platform::PlannedRecordingsLock _lock;
    platform::ClockTimer _timer;
    std::vector<QVariantMap> _known; ///< the list when it was last looked at
    QDateTime _preparedUntil;        ///< what starts until then is among the recordings, or over
    std::vector<std::unique_ptr<PlannedRecording>> _recordings;
    struct Running;
    std::unique_ptr<Running> _running;        ///< while something is recorded, or soon will be
    std::optional<QVariantList> _wakeUpDates; ///< that were told last
    std::vector<Answer> _leaving;             ///< who waits until all recordings are saved
    bool _canQuit = true;                     ///< they were so far
};

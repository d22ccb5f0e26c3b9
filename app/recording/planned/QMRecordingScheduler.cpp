#include "app/recording/planned/QMRecordingScheduler.h"

#include "app/recording/planned/PlannedRecording.h"
#include "framework/inputs/QMDeviceDescription.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/audio/Devices.h"
#include "platform/base/Dates.h"
#include "platform/base/Log.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QEventLoopLocker>
#include <algorithm>

using namespace std::chrono_literals;
using platform::UserDefaults;
using Schedules = std::vector<QVariantMap>;

/// How long a device listens before the first frame is recorded.
static constexpr auto Preparation = 10s;
/// The longest interval between two updates. The machine's time zone may have changed in between.
static constexpr auto MostWait = 1min;
/// When the user quits within this time before a recording, the editor asks.
static constexpr auto Soon = 140s;
/// The time that the helper needs to start the editor again.
static constexpr auto Restart = 20s;
/// A list of the running recordings, each with its "schedule" and "start".
static constexpr const char *InterruptedKey = "QMRunningSchedules";

/// Keeps the program, which may have no window, and the session running during a recording.
struct QMRecordingScheduler::Running {
    QEventLoopLocker program;
    platform::KeepAwake machine{tr("Recording in progress")};
    platform::KeepLoggedIn user{tr("Recording in progress")};
};

QMRecordingScheduler &QMRecordingScheduler::sharedInstance() {
    static std::unique_ptr<QMRecordingScheduler> shared = [] {
        platform::Devices::shared(); // created first, so that it still exists when the recordings are deleted
        qAddPostRoutine([] { shared.reset(); }); // recordings use the application and can't outlive it
        return std::unique_ptr<QMRecordingScheduler>(new QMRecordingScheduler);
    }();
    return *shared;
}

QMRecordingScheduler::QMRecordingScheduler() {
    connect(&_timer, &platform::ClockTimer::timeout, this, &QMRecordingScheduler::updateTimers);
}

QMRecordingScheduler::~QMRecordingScheduler() = default;

// --- Dates

/// Returns a repetition of the first date. It isn't computed from the previous one, so that the 31st comes
/// back after February, and 2:30 after the night in which the clocks change.
static QDateTime repetition(const QDateTime &first, int repeat, int64_t number) {
    return repeat == QMRecordingScheduler::Monthly
               ? first.addMonths(int(number))
               : first.addDays(repeat == QMRecordingScheduler::Weekly ? 7 * number : number);
}

QDateTime QMRecordingScheduler::nextDateForSchedule(const QVariantMap &schedule, const QDateTime &moment) {
    const QDateTime first = schedule["date"].toDateTime().toLocalTime();
    const int repeat = schedule["repeat"].toInt();
    if (!first.isValid() || first >= moment || repeat < Daily || repeat > Monthly)
        return first;
    const QDate from = first.date(), to = moment.toLocalTime().date();
    int64_t number = repeat == Monthly ? (to.year() - from.year()) * 12 + to.month() - from.month()
                                       : from.daysTo(to) / (repeat == Weekly ? 7 : 1);
    while (repetition(first, repeat, number) < moment)
        number++;
    return repetition(first, repeat, number);
}

/// Returns the first start after a moment, or nullopt.
static std::optional<QDateTime> startAfter(const QVariantMap &schedule, const QDateTime &moment) {
    const QDateTime next = QMRecordingScheduler::nextDateForSchedule(schedule, moment.addMSecs(1));
    return next.isValid() && next > moment ? std::optional(next) : std::nullopt;
}

bool QMRecordingScheduler::isOver(const QVariantMap &schedule) {
    const QDateTime next = nextDateForSchedule(schedule);
    return next.isValid() && next < QDateTime::currentDateTime().addSecs(-4);
}

// --- The list

Schedules QMRecordingScheduler::schedule() const {
    Schedules schedules;
    for (const QVariant &schedule : UserDefaults::standard().value("QMSchedules").toList())
        schedules.push_back(schedule.toMap());
    return schedules;
}

void QMRecordingScheduler::setSchedule(const Schedules &schedules) {
    UserDefaults::standard().setValue("QMSchedules", QVariantList(schedules.begin(), schedules.end()));
}

void QMRecordingScheduler::cleanSchedules() {
    if (!UserDefaults::standard().boolean("QMRemoveSchedules"))
        return;
    Schedules schedules = schedule();
    const auto isInWork = [this](const QVariantMap &schedule) {
        return std::ranges::any_of(_recordings,
                                   [&](const auto &recording) { return recording->schedule() == schedule; });
    };
    if (std::erase_if(schedules, [&](const auto &each) { return isOver(each) && !isInWork(each); }))
        setSchedule(schedules);
}

QVariantMap QMRecordingScheduler::newSchedule() const {
    const UserDefaults &defaults = UserDefaults::standard();
    QVariantMap schedule = defaults.value("QMDefaultSchedule3").toMap();
    if (schedule.isEmpty())
        schedule = {{"repeat", Once},
                    {"duration", 10},
                    {"durationUnit", 1},
                    {"rate", 44100.0},
                    {"depth", 2},
                    {"configuration", 3},
                    {"overwrite", false},
                    {"path", QString()},
                    {"formatName", "Velmora"},
                    {"fileName", tr("Recording")}};
    const QString device = defaultDevice(QMChannelMap::Input).summary();
    if (schedule["device"] != device)
        schedule.remove("deviceSettings");
    schedule["device"] = device;
    schedule["date"] =
        platform::roundedDate(QDateTime::currentDateTime(), int(defaults.integer("QMDateRounding")));
    return schedule;
}

// --- Starting in time

void QMRecordingScheduler::start(const WakeUps &wakeUps) {
    _wakeUps = wakeUps;
    _lock.take();
    QMVelmoraApplication::sharedInstance().setQuitGuard(this);
    UserDefaults::standard().observe(this, "QMSchedules", &QMRecordingScheduler::followSchedules);
    _known = schedule();
    _preparedUntil = QDateTime::currentDateTime();
    tellMissed();
    resumeInterrupted();
    updateTimers();
    cleanSchedules();
}

void QMRecordingScheduler::startHidden(const WakeUps &wakeUps) {
    _running = std::make_unique<Running>();
    // Called later, when the program is able to quit.
    platform::inMainAfter(0, [this, wakeUps] { start(wakeUps); });
}

/// Stores the running recordings, so that they can continue if the editor ends unexpectedly.
void QMRecordingScheduler::noteRunning() const {
    QVariantList running;
    for (const auto &recording : _recordings)
        if (recording->isRecording())
            running.append(QVariantMap{{"schedule", recording->schedule()}, {"start", recording->start()}});
    UserDefaults::standard().setValue(InterruptedKey, running.isEmpty() ? QVariant() : running);
}

/// Continues interrupted recordings for the rest of their time.
void QMRecordingScheduler::resumeInterrupted() {
    if (!_lock.take())
        return; // another editor is still recording them
    for (const QVariant &interrupted : UserDefaults::standard().value(InterruptedKey).toList())
        prepare(interrupted.toMap()["schedule"].toMap(), interrupted.toMap()["start"].toDateTime(), true);
    noteRunning();
}

/// Reports missed recordings. The helper has their dates, at which no editor was running.
void QMRecordingScheduler::tellMissed() {
    const auto dates = platform::readWakeupDates();
    if (!dates) {
        qCWarning(platform::logger) << "Missed recordings aren't known:" << dates.error().text;
        return;
    }
    for (const QDateTime &date : *dates)
        for (const QVariantMap &schedule : _known)
            if (date < _preparedUntil && nextDateForSchedule(schedule, date) == date)
                tellMissed(schedule, date);
}

void QMRecordingScheduler::tellMissed(const QVariantMap &schedule, const QDateTime &date) {
    QMErrorPresenter::showMessage(tr("The recording '%1' was missed").arg(schedule["fileName"].toString()),
                                  tr("The computer was off or asleep at %1.")
                                      .arg(QLocale().toString(date.toLocalTime(), QLocale::ShortFormat)));
}

static void tellInterrupted(const QVariantMap &schedule) {
    QMErrorPresenter::showMessage(
        QMRecordingScheduler::tr("The recording '%1' was interrupted").arg(schedule["fileName"].toString()),
        QMRecordingScheduler::tr("What had been recorded by then has been recovered."));
}

/// Follows changes of the list. New schedules may have to begin at once, and removed ones don't begin any
/// more.
void QMRecordingScheduler::followSchedules(const platform::Notice &) {
    updateTimers(); // for the old list, because new schedules don't begin at a time that has passed
    const Schedules schedules = schedule();
    Schedules added = schedules;
    for (const QVariantMap &known : std::exchange(_known, schedules))
        if (const auto same = std::ranges::find(added, known); same != added.end())
            added.erase(same);
    std::erase_if(_recordings, [&](const auto &recording) {
        return !recording->hasBegun() && std::ranges::count(schedules, recording->schedule()) == 0;
    });
    prepareStarts(added, QDateTime::currentDateTime(), _preparedUntil);
    updateTimers();
    Q_EMIT changed();
}

/// Prepares recordings that begin soon, and sets the timer for the next update.
void QMRecordingScheduler::updateTimers() {
    const QDateTime now = QDateTime::currentDateTime(), soon = now.addDuration(Preparation);
    if (_preparedUntil > soon.addDuration(MostWait)) { // the clock was set back
        std::erase_if(_recordings, [](const auto &recording) { return !recording->hasBegun(); });
        _preparedUntil = now;
    }
    prepareStarts(_known, _preparedUntil, soon);
    _preparedUntil = std::max(_preparedUntil, soon);

    QDateTime next = now.addDuration(MostWait);
    for (const QVariantMap &schedule : _known)
        if (const auto start = startAfter(schedule, _preparedUntil))
            next = std::min(next, start->addDuration(-Preparation));
    if (_known.empty())
        _timer.stop();
    else
        _timer.start(next);
    updateLaunchd();
    keepRunning();
}

/// Prepares the starts after one moment and until another. After the machine has slept, a schedule may have
/// several starts, of which the last one counts.
void QMRecordingScheduler::prepareStarts(const Schedules &schedules, const QDateTime &after,
                                         const QDateTime &until) {
    for (const QVariantMap &schedule : schedules) {
        std::optional<QDateTime> start;
        for (auto next = startAfter(schedule, after); next && *next <= until;
             next = startAfter(schedule, *next))
            start = next;
        if (start)
            prepare(schedule, *start);
    }
}

void QMRecordingScheduler::prepare(const QVariantMap &schedule, const QDateTime &start, bool wasInterrupted) {
    if (!_lock.take())
        return; // another editor records it
    const auto length = int64_t(1000 * PlannedRecording::secondsOf(schedule));
    if (start.addMSecs(length) < QDateTime::currentDateTime())
        return wasInterrupted ? tellInterrupted(schedule) : tellMissed(schedule, start);
    auto *recording =
        _recordings.emplace_back(std::make_unique<PlannedRecording>(schedule, start, wasInterrupted)).get();
    connect(recording, &PlannedRecording::changed, this, [this] {
        noteRunning();
        updateTimers();
        Q_EMIT changed();
    });
    connect(recording, &PlannedRecording::ended, this,
            [this, recording](bool isSaved) { recordingEnded(recording, isSaved); });
}

void QMRecordingScheduler::recordingEnded(PlannedRecording *recording, bool isSaved) {
    const auto ended = std::ranges::find(_recordings, recording, &std::unique_ptr<PlannedRecording>::get);
    ended->release()->deleteLater(); // deleted later, because this is called from its signal
    _recordings.erase(ended);
    noteRunning();
    Q_EMIT changed();
    _canQuit = _canQuit && isSaved;
    if (!holdsQuit())
        for (const Answer &mayQuit : std::exchange(_leaving, {}))
            mayQuit(_canQuit);
    keepRunning();
}

/// Tells the helper when to start the editor. The dates also change with the time zone, or when a recording
/// begins.
void QMRecordingScheduler::updateLaunchd() {
    QVariantList dates;
    for (const QVariantMap &schedule : _known)
        if (const auto start = startAfter(schedule, QDateTime::currentDateTime()))
            dates.append(start->toUTC());
    if (_wakeUpDates == dates)
        return;
    _wakeUpDates = dates;
    if (const platform::Result<> told = _wakeUps(dates); !told) {
        qCWarning(platform::logger) << "Couldn't update schedule!! Error" << told.error().text;
        QMErrorPresenter::showMessage(tr("Planned recordings cannot start Velmora Pro"),
                                      tr("Planned recordings take place only while Velmora Pro is running."));
    }
}

// --- Ending

Schedules QMRecordingScheduler::dueSoon() {
    const QDateTime now = QDateTime::currentDateTime(), soon = now.addDuration(Soon);
    Schedules due;
    std::ranges::copy_if(_known, std::back_inserter(due), [&](const QVariantMap &schedule) {
        const auto start = startAfter(schedule, now);
        return start && *start < soon;
    });
    return _lock.take() ? due : Schedules();
}

/// Lets a program without a window quit as soon as no recording is running or due.
void QMRecordingScheduler::keepRunning() {
    if (_recordings.empty() && dueSoon().empty())
        _running.reset();
    else if (!_running)
        _running = std::make_unique<Running>();
}

PlannedRecording *QMRecordingScheduler::scheduleIsRecording(const QVariantMap &schedule) const {
    const auto found = std::ranges::find_if(_recordings, [&](const auto &recording) {
        return recording->isRecording() && recording->schedule() == schedule;
    });
    return found == _recordings.end() ? nullptr : found->get();
}

bool QMRecordingScheduler::holdsQuit() const {
    return std::ranges::any_of(_recordings, &PlannedRecording::hasBegun);
}

static void ask(const QString &message, const QString &description, const QuitGuard::Answer &answer) {
    QMErrorPresenter::showInfo(
        {.message = message,
         .description = description,
         .buttons = {QMRecordingScheduler::tr("No"), QMRecordingScheduler::tr("Yes")},
         .escape = QMErrorPresenter::First},
        nullptr, [answer](QMErrorPresenter::Answer button) { answer(button != QMErrorPresenter::First); });
}

void QMRecordingScheduler::askToQuit(const Answer &mayQuit) {
    if (std::ranges::none_of(_recordings, &PlannedRecording::isRecording))
        return holdsQuit() ? stopAll(mayQuit) : askAboutNext(dueSoon(), mayQuit);
    ask(tr("A recording is running"), tr("If you quit, it ends now and is saved. Quit anyway?"),
        [this, mayQuit](bool quits) {
            if (quits)
                stopAll(mayQuit);
            else
                mayQuit(false);
        });
}

/// Returns what happens to a planned recording if the user quits now.
static QString textOfDue(const QVariantMap &schedule, const QDateTime &start) {
    const bool isInTime = start > QDateTime::currentDateTime().addDuration(Restart);
    const QString text =
        isInTime ? QMRecordingScheduler::tr("'%1' begins at %2. It is recorded even if you quit now.")
                 : QMRecordingScheduler::tr("'%1' begins at %2. It is missed if you quit now.");
    return text.arg(schedule["fileName"].toString(), QLocale().toString(start.time(), QLocale::ShortFormat));
}

void QMRecordingScheduler::askAboutNext(Schedules due, const Answer &mayQuit) {
    if (due.empty())
        return mayQuit(true);
    const QVariantMap next = due.back();
    due.pop_back();
    const auto start = startAfter(next, QDateTime::currentDateTime());
    if (!start) // the recording has begun meanwhile
        return askAboutNext(due, mayQuit);
    const QString text = textOfDue(next, *start) + ' ' + tr("Quit anyway?");
    ask(tr("A recording is about to start"), text, [this, due, mayQuit](bool quits) {
        if (quits)
            askAboutNext(due, mayQuit);
        else
            mayQuit(false);
    });
}

/// Stops all recordings. Answers when they are saved, or opened in a window, where the user is asked about
/// them.
void QMRecordingScheduler::stopAll(const Answer &mayQuit) {
    if (!holdsQuit())
        return mayQuit(true);
    _canQuit = _canQuit || _leaving.empty();
    _leaving.push_back(mayQuit);
    for (const auto &recording : _recordings)
        if (recording->hasBegun())
            recording->finishToQuit();
}

#include "moc_QMRecordingScheduler.cpp"

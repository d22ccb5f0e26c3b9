#include "app/recording/planned/PlannedRecording.h"

#include "app/document/QMSoundDocument.h"
#include "app/recording/TakeDocuments.h"
#include "app/recording/planned/QMRecordingScheduler.h"
#include "app/recording/planned/QMScheduleController.h"
#include "app/shell/OpenBehind.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMFileTaskController.h"
#include "platform/events/Threads.h"
#include "platform/system/Files.h"

#include <QDir>
#include <QFileInfo>
#include <QPointer>
#include <cerrno>
#include <chrono>
#include <cmath>

using namespace std::chrono_literals;
using platform::Result;
using Format = std::shared_ptr<const QMSoundFormat>;

/// The recording is this much longer than planned, so that nothing is missing at its end.
static constexpr double SecondsMore = 0.2;
static constexpr double SecondsUntilProblem = 3; ///< inputs may need some time until they deliver sound

double PlannedRecording::secondsOf(const QVariantMap &schedule) {
    return QMTimerController::secondsOf(schedule["duration"], schedule["durationUnit"]);
}

QMSoundQuality PlannedRecording::qualityOf(const QVariantMap &schedule) {
    const int configuration = schedule["configuration"].toInt();
    return QMSoundQuality({{"rate", schedule.value("rate", 44100.0)},
                           {"bits", 8 * (schedule["depth"].toInt() + 1)},
                           {"channels", QMRecorderSource::tracksOf(configuration).front().channels}});
}

/// Returns a name that is valid for any file.
QString PlannedRecording::name() const {
    const QString name = _schedule["fileName"].toString().trimmed().replace('/', '-');
    return name.isEmpty() ? QMRecordingScheduler::tr("Recording") : platform::beginningOfName(name, 200);
}

PlannedRecording::PlannedRecording(const QVariantMap &schedule, const QDateTime &start, bool wasInterrupted) :
    _schedule(schedule), _start(start), _wasInterrupted(wasInterrupted) {
    connect(&_recorder, &QMSoundRecorder::ended, this, &PlannedRecording::takeEnded);
    connect(&_clock, &platform::ClockTimer::timeout, this, &PlannedRecording::begin);
    connect(&_update, &QTimer::timeout, this, &PlannedRecording::update);
    listen();
    _clock.start(_start);
}

/// Returns the input for a schedule, even if it is a radio station that the user has removed from the list.
/// Returns nullopt if the input doesn't exist any more.
static std::optional<QMDeviceDescription> inputFor(const QString &summary) {
    const auto inputs = deviceList(QMChannelMap::Input);
    if (const QMDeviceDescription *input = deviceMatching(summary, inputs))
        return *input;
    if (const auto stations = QMSoundSourceFactory::forStations; stations && summary.contains("://"))
        return QMDeviceDescription::forStation({{"url", summary}, {"stream", summary}}, stations);
    return {};
}

void PlannedRecording::listen() {
    const auto input = inputFor(_schedule["device"].toString());
    if (input) {
        _recorder.setInputDevice(*input, _schedule["deviceSettings"].toMap());
    } else {
        _recorder.setInputDevice(QMDeviceDescription::systemDefault(QMChannelMap::Input));
        QMErrorPresenter::showMessage(tr("The input of the recording '%1' is missing").arg(name()),
                                      tr("The default input is recorded."));
    }
    _recorder.setQuality(qualityOf(_schedule));
    _recorder.setConfiguration(_schedule["configuration"].toInt());
    (void)_recorder.startRunning(); // the recorder keeps trying, and update() informs the user
}

static double secondsSince(const QDateTime &moment) {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration<double>(now - std::chrono::milliseconds(moment.toMSecsSinceEpoch())).count();
}

/// Begins at the frame that sounded at the planned time, however late this is called.
void PlannedRecording::begin() {
    const double late = secondsSince(_start);
    if (late < 0)
        return _clock.start(_start); // the clock was changed
    const bool isKept = late < QMSoundRecorder::MostLead;
    _recorder.setDumpLength(isKept ? late : 0);
    _recorder.startRecording();
    _recorder.take()->setTitle(name());
    _seconds = std::max(secondsOf(_schedule) - late, 0.0) + SecondsMore;
    _end = PlannedMoment::after(_seconds);

    _task = std::make_shared<QMScheduleController>();
    _task->setCanPause(false);
    _task->setNotificationType(tr("File Operation"));
    _task->startTaskWithName(tr("Recording '%1'").arg(name()));
    _task->showAtOnce();
    _update.start(50ms);
    if (!isKept)
        tellLate();
    Q_EMIT changed();
}

void PlannedRecording::tellLate() const {
    if (_wasInterrupted)
        QMErrorPresenter::showMessage(
            tr("The recording '%1' was interrupted, and goes on now").arg(name()),
            tr("What was recorded before has been recovered. It is a sound of its own."));
    else
        QMErrorPresenter::showMessage(
            tr("The recording '%1' began late").arg(name()),
            tr("The computer was asleep at %1.")
                .arg(QLocale().toString(_start.toLocalTime(), QLocale::ShortFormat)));
}

void PlannedRecording::update() {
    const QMRecorderSource &source = *_recorder.source();
    const double left = _end.secondsLeft();
    _task->setVolumeLevel((source.level(0) + source.level(1)) / 2);
    if (_task->progressTask(std::clamp(1 - left / _seconds, 0.0, 1.0)) || left <= 0)
        return stop();
    // Later gaps of a device become silence by themselves, but the frames of a station stand still meanwhile.
    const auto before = std::exchange(_frame, source.frameAt(platform::Devices::shared().now()));
    if (!_frame || (_frame == before && _recorder.take()->length() == 0))
        _secondsMissed = _seconds - left;
    if (_seconds - left > SecondsUntilProblem)
        tellProblem();
}

/// Shows a problem in the task's row while it lasts. Also reports it once in a message, which the user finds
/// later.
void PlannedRecording::tellProblem() {
    const auto problem = _recorder.source()->problem();
    const QString text = problem ? problem->text : QString();
    if (text != _task->taskName())
        _task->setTaskName(text);
    if (problem && !std::exchange(_hasToldProblem, true))
        QMErrorPresenter::showMessage(tr("For a while, nothing was heard for the recording '%1'").arg(name()),
                                      text);
}

void PlannedRecording::stop() {
    _update.stop();
    _recorder.stopRecording();
}

void PlannedRecording::finishToQuit() {
    _isQuitting = true;
    stop();
}

void PlannedRecording::takeEnded(const std::shared_ptr<Take> &take,
                                 const std::optional<platform::Error> &error) {
    _update.stop();
    _task->stopTask();
    const auto problem = _recorder.source()->problem();
    _recorder.stopRunning();
    if (error)
        QMErrorPresenter::showMessage(tr("The recording '%1' has ended early").arg(name()), error->text);
    if (take->length() > 0 && _secondsMissed > 1) // the first frames always need a moment
        take->beginWithSilence(std::llround(_secondsMissed * take->quality().rate()));
    if (take->length() == 0) {
        QMErrorPresenter::showMessage(tr("Nothing could be recorded for '%1'").arg(name()),
                                      problem ? problem->text : QString());
        Q_EMIT ended(true);
    } else if (_task->cancelled() || _schedule["path"].toString().isEmpty()) {
        open(*take);
        Q_EMIT ended(true);
    } else {
        save(take);
    }
}

// --- Saving

static Format formatOf(const QVariantMap &schedule) {
    const QMSoundFormatManager &formats = QMSoundFormatManager::sharedInstance();
    const Format format = formats.formatForName(schedule["formatName"].toString());
    return format && format->properties().canWrite ? format : formats.formatForName("Velmora");
}

QVariantMap PlannedRecording::metadata() const {
    QVariantMap metadata = {{key::BitDepth, _recorder.quality().bytes() * 8}};
    metadata.insert(_schedule["formatSettings"].toMap());
    return metadata;
}

/// Moves a finished file to the first free name: "Take.wav", "Take - 1.wav", "Take - 2.wav", …
static Result<QString> placeFile(const QString &finished, const QString &base, const QString &extension) {
    for (int number = 0;; number++) {
        const QString path = base + (number == 0 ? QString() : QString(" - %1").arg(number)) + extension;
        const Result<> moved = platform::moveToFreePath(finished, path);
        if (moved)
            return path;
        if (moved.error().code != EEXIST)
            return moved.error();
    }
}

/// Writes into a temporary file beside the final place, and looks for a free name at the end, because another
/// recording may have the same name.
static Result<QString> writeNewFile(const QString &base, const QString &extension,
                                    const std::function<Result<>(const QString &path)> &write) {
    const QFileInfo file(base + extension);
    const auto unfinished = platform::FileReplacement::beginIn(file.path(), file.fileName());
    if (!unfinished)
        return unfinished.error();
    if (const Result<> written = write(unfinished->path()); !written)
        return written.error();
    // Locks the file again, because the writer has replaced it.
    const auto lock = platform::lockFile(unfinished->path(), platform::IfFree);
    return placeFile(unfinished->path(), base, extension);
}

void PlannedRecording::save(const std::shared_ptr<Take> &take) {
    Q_EMIT changed();
    const Format format = formatOf(_schedule);
    const QString extension = '.' + format->defaultExtension();
    const QString folder = _schedule["path"].toString(), file = platform::fileNameFor(name(), folder);
    const QString base =
        QDir(folder).filePath(file.endsWith(extension) ? file.chopped(extension.size()) : file);
    const bool overwrites = _schedule["overwrite"].toBool();
    const auto write = [=, tracks = take->tracks(), tags = tagsOf(*take, metadata())](const QString &path) {
        const auto task = std::make_shared<QMFileTaskController>(base + extension);
        task->startTaskWithName(tr("Write file '%1'").arg(QFileInfo(base + extension).fileName()));
        task->setTaskName(tr("Export to format: %1").arg(format->localizedFormatName()));
        Result<> written = format->writer()->writeTracks(tracks, path, tags, *task);
        task->stopTask();
        return written;
    };
    platform::async([=, self = QPointer(this)] {
        Result<QString> path = base + extension;
        if (!overwrites)
            path = writeNewFile(base, extension, write);
        else if (const Result<> written = write(*path); !written)
            path = written.error();
        platform::inMainAsync([=] {
            if (self)
                self->saved(*take, path);
        });
    });
}

void PlannedRecording::saved(const Take &take, const Result<QString> &path) {
    if (!path) {
        if (!path.error().isCancelled())
            QMErrorPresenter::showMessage(tr("The recording '%1' could not be saved").arg(name()),
                                          path.error().text + '\n' +
                                              tr("It is open, so that you can save it."));
        open(take);
    } else if (formatOf(_schedule)->mixes(take.tracks())) {
        open(take, *path);
    } else {
        noteSaved(take);
        if (!_isQuitting)
            open(take, *path);
    }
    Q_EMIT ended(path.has_value());
}

/// Opens a recording in a window. Without a path, it counts as unsaved.
void PlannedRecording::open(const Take &take, const QString &path) const {
    const OpenBehind behind;
    const auto document = openTake(take, {path}, name(), metadata());
    if (path.isEmpty())
        document->setFormat(formatOf(_schedule));
}

#include "moc_PlannedRecording.cpp"

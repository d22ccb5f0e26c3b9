#include "app/recording/QMSoundRecorderDocument.h"

#include "app/document/Changes.h"
#include "app/document/QMSoundSaveController.h"
#include "app/recording/QMRecorderWindow.h"
#include "app/shell/Documents.h"
#include "app/shell/RecentFiles.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMFileTaskController.h"
#include "platform/base/Log.h"
#include "platform/events/Undo.h"
#include "platform/system/UserDefaults.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <algorithm>

using namespace std::chrono_literals;
using platform::UserDefaults;

void QMSoundRecorderDocument::recordSoundToFile() {
    const auto document = std::make_shared<QMSoundRecorderDocument>();
    Documents::shared().add(document);
    document->showWindow();
}

static QString existingFolder(const QString &last) {
    for (const QString &folder : {last, QStandardPaths::writableLocation(QStandardPaths::DesktopLocation)})
        if (!folder.isEmpty() && QDir(folder).exists())
            return folder;
    return recentFolder();
}

/// Returns the format that the user chose last, or null if it can't be written any more.
static std::shared_ptr<const QMSoundFormat> lastFormat() {
    const QString name = UserDefaults::standard().string("QMDumpFileFormat", "WAVE");
    for (const auto &format : QMSoundDumper::formats())
        if (format->formatName() == name)
            return format;
    return nullptr;
}

QMSoundRecorderDocument::QMSoundRecorderDocument() : Document(std::make_shared<platform::Undo>()) {
    setName(tr("New Recording"));
    const UserDefaults &defaults = UserDefaults::standard();
    const QVariantMap stored = defaults.value("QMRecordingQuality").toMap();
    const QMSoundQuality quality =
        stored.isEmpty() ? QMSoundQuality::defaultQuality() : QMSoundQuality(stored);
    _quality.setValues({{"rate", quality.rate()},
                        {"depth", quality.bytes() - 1},
                        {"configuration",
                         QMSoundRecorder::knownConfiguration(defaults.integer("QMRecordingConfiguration"))}});
    takeQuality();
    connect(&_quality, &platform::Settings::changed, this, &QMSoundRecorderDocument::takeQuality);

    auto format = lastFormat();
    if (format)
        _metadata = defaults.value("QMDumpMetadata").toMap();
    else if (const auto formats = QMSoundDumper::formats(); !formats.empty())
        format = formats.front();
    _file.setValues({{"writeRealTime", false},
                     {"name", defaults.string("QMDumpFileName", QCoreApplication::translate(
                                                                    "QMRecordingScheduler", "Recording"))},
                     {"location", existingFolder(defaults.string("QMDumpLocation"))},
                     {"format", format ? format->formatName() : QString()}});
    takeFormat("format");
    connect(&_file, &platform::Settings::changed, this, &QMSoundRecorderDocument::takeFormat);

    for (const char *key : {"QMAdditionalBuffer", "QMAdditionalBufferDuration"})
        defaults.observe(this, key, &QMSoundRecorderDocument::followLead);
    defaults.observe(this, "QMPlayThrough", &QMSoundRecorderDocument::followPlayThrough);
    followLead({});
    followPlayThrough({});

    connect(&_recorder, &QMSoundRecorder::changed, this, &QMSoundRecorderDocument::followRecorder);
    connect(&_recorder, &QMSoundRecorder::ended, this, &QMSoundRecorderDocument::takeEnded);
    connect(&_startTimer, &QTimer::timeout, this, &QMSoundRecorderDocument::countDown);
    connect(&_stopTimer, &QTimer::timeout, this, &QMSoundRecorderDocument::checkStop);
    connect(this, &Document::editedChanged, this, &QMSoundRecorderDocument::noteIfSaved);
    _recorder.setInputDevice(defaultDevice(QMChannelMap::Input));
    (void)_recorder.startRunning(); // the window shows problems of the device
}

QMSoundRecorderDocument::~QMSoundRecorderDocument() {
    UserDefaults &defaults = UserDefaults::standard();
    defaults.setValue("QMDumpFileName", _file.value("name"));
    defaults.setValue("QMDumpLocation", _file.value("location"));
    defaults.setValue("QMDumpFileFormat", _file.value("format"));
    defaults.setValue("QMDumpMetadata", _metadata);
}

QWidget *QMSoundRecorderDocument::makeWindow() {
    return new QMRecorderWindow(std::static_pointer_cast<QMSoundRecorderDocument>(shared_from_this()));
}

// --- Settings

void QMSoundRecorderDocument::takeQuality() {
    const int configuration = _quality.value("configuration").toInt();
    const QMSoundQuality quality(_quality.value("rate").toDouble(), _quality.value("depth").toInt() + 1,
                                 QMRecorderSource::tracksOf(configuration).front().channels);
    if (!_recorder.setQuality(quality) || !_recorder.setConfiguration(configuration))
        return;
    UserDefaults::standard().setValue("QMRecordingQuality", quality.dictionary());
    UserDefaults::standard().setValue("QMRecordingConfiguration", configuration);
}

std::shared_ptr<const QMSoundFormat> QMSoundRecorderDocument::format() const {
    return QMSoundFormatManager::sharedInstance().formatForName(_file.value("format").toString());
}

QString QMSoundRecorderDocument::nameWithoutExtension() const {
    const QString name = _file.value("name").toString().replace('/', '-');
    return QMSoundFormatManager::sharedInstance().withoutExtension(name);
}

/// Takes over the format, and gives the name its extension.
void QMSoundRecorderDocument::takeFormat(const QString &key) {
    const auto format = this->format();
    if (key != "format" || !format || _file.value("name").toString().isEmpty())
        return;
    _file.setValue("name", nameWithoutExtension() + '.' + format->defaultExtension());
}

void QMSoundRecorderDocument::askForFormatSettings() {
    const QVariantMap before = metadataFor(_recorder.quality());
    QVariantMap metadata = before;
    if (format()->settingsForMetadata(metadata, _recorder.quality()))
        _metadata = withChanges(_metadata, changesBetween(before, metadata));
}

QVariantMap QMSoundRecorderDocument::metadataFor(const QMSoundQuality &quality) const {
    QVariantMap metadata = {{key::BitDepth, quality.bytes() * 8}};
    metadata.insert(_metadata);
    return metadata;
}

bool QMSoundRecorderDocument::liveFileHoldsTracks() const {
    return !format() || QMSoundDumper::holdsTracks(*format(), _recorder.configuration());
}

/// Returns the metadata with the quality that the recording had, even if the settings have changed since.
QVariantMap QMSoundRecorderDocument::metadata() const { return metadataFor(_take->quality()); }

QString QMSoundRecorderDocument::livePath() const {
    const QString name = _file.value("name").toString().replace('/', '-'),
                  folder = _file.value("location").toString();
    if (!_file.value("writeRealTime").toBool() || name.isEmpty() || folder.isEmpty() || !format())
        return {};
    // The user may have typed the extension of another format.
    const bool isNamed = format()->validExtensions().contains(QFileInfo(name).suffix().toLower());
    return QDir(folder).filePath(isNamed ? name
                                         : nameWithoutExtension() + '.' + format()->defaultExtension());
}

void QMSoundRecorderDocument::followLead(const platform::Notice &) {
    const UserDefaults &defaults = UserDefaults::standard();
    _recorder.setDumpLength(
        defaults.boolean("QMAdditionalBuffer") ? defaults.number("QMAdditionalBufferDuration") : 0);
}

void QMSoundRecorderDocument::followPlayThrough(const platform::Notice &) {
    _recorder.setPlayThrough(UserDefaults::standard().boolean("QMPlayThrough"));
}

// --- Beginning

void QMSoundRecorderDocument::startRecording() {
    if (!_waitingFor.isEmpty())
        return stopWaiting();
    if (_recorder.isRecording() || _dumper)
        return;
    const auto self = std::static_pointer_cast<QMSoundRecorderDocument>(shared_from_this());
    askToLeave([self](bool mayLeave) {
        if (mayLeave)
            self->askToOverwrite();
    });
}

void QMSoundRecorderDocument::askToOverwrite() {
    if (livePath().isEmpty() || !FileState::of(livePath()).exists())
        return plan();
    const auto self = std::static_pointer_cast<QMSoundRecorderDocument>(shared_from_this());
    const auto answered = [self](QMErrorPresenter::Answer answer) {
        if (answer != QMErrorPresenter::Second)
            return;
        self->_replaced = self->livePath();
        self->plan();
    };
    QMErrorPresenter::showInfo(
        {.message = tr("The file %1 already exists at this location.").arg(QFileInfo(livePath()).fileName()),
         .description = tr("Do you wish to overwrite it?"),
         .buttons = {tr("No"), tr("Yes")},
         .escape = QMErrorPresenter::First},
        window(), answered);
}

void QMSoundRecorderDocument::plan() {
    switch (QMTimerController::typeOf(_timer.start)) {
    case QMTimerController::ByHand:
        return record(0);
    case QMTimerController::OnLevel:
        return record(QMTimerController::peakOf(_timer.start));
    default:
        _start = QMTimerController::momentOf(_timer.start);
        if (_start.secondsLeft() > 0)
            countDown();
        else
            QMErrorPresenter::showMessage(tr("The timer cannot be scheduled to a past date."), {}, window());
    }
}

QString QMSoundRecorderDocument::countdown(int64_t seconds) {
    if (seconds > 7200)
        return tr("Start in %1 hours and %2 minutes").arg(seconds / 3600).arg(seconds % 3600 / 60 + 1);
    if (seconds >= 3600)
        return tr("Start in one hour and %1 minutes").arg((seconds - 3600) / 60 + 1);
    if (seconds >= 300)
        return tr("Start in %1 minutes").arg(seconds / 60 + 1);
    if (seconds >= 60)
        return tr("Start in less than %1 minutes").arg(seconds / 60 + 1);
    return seconds > 0 ? tr("Start in %1 seconds").arg(seconds + 1) : tr("Start in one second");
}

/// Returns when the timer ends a recording. A date that was over when the recording began doesn't count.
QString QMSoundRecorderDocument::stopText() const {
    const bool isOver = QMTimerController::typeOf(_timer.stop) == QMTimerController::AtDate && !_stop;
    return _recorder.isRecording() && isOver ? QString() : _timer.stopText();
}

QString QMSoundRecorderDocument::timerText() const {
    const QString start = _recorder.isRecording() ? QString() : _timer.startText(), stop = stopText();
    if (start.isEmpty())
        return stop.isEmpty() ? QString() : tr("The recording ends %1.").arg(stop);
    return stop.isEmpty() ? tr("The recording begins %1.").arg(start)
                          : tr("The recording begins %1 and ends %2.").arg(start, stop);
}

void QMSoundRecorderDocument::countDown() {
    const double left = _start.secondsLeft();
    if (left <= 0) {
        stopWaiting();
        return record(0);
    }
    _waitingFor = countdown(int64_t(left));
    _startTimer.start(left < 1 ? 30ms : left < 60 ? 100ms : 1000ms);
    Q_EMIT changed();
}

void QMSoundRecorderDocument::stopWaiting() {
    _startTimer.stop();
    _waitingFor.clear();
    if (_recorder.isWaiting())
        _recorder.stopRecording();
    Q_EMIT changed();
}

void QMSoundRecorderDocument::record(float startPeak) {
    QMSoundRecorder::Conditions conditions = {.startPeak = startPeak};
    if (QMTimerController::typeOf(_timer.stop) == QMTimerController::OnLevel) {
        conditions.silentPeak = QMTimerController::peakOf(_timer.stop);
        conditions.silence = _timer.stop.value("duration").toDouble();
    }
    _recorder.startRecording(conditions);
}

/// Updates the state when the recorder has begun, stopped or waited for sound.
void QMSoundRecorderDocument::followRecorder() {
    if (_recorder.isWaiting())
        _waitingFor = tr("Waiting for sound");
    else if (!_startTimer.isActive())
        _waitingFor.clear();
    if (_recorder.isRecording() && _take != _recorder.take())
        begin();
    Q_EMIT changed();
}

void QMSoundRecorderDocument::begin() {
    _take = _recorder.take();
    _hasSound = _isStoppedByUser = false;
    _endedBy.clear();
    setPath({});
    setName(livePath().isEmpty() ? tr("New Recording") : QFileInfo(livePath()).fileName());
    noteChange();
    if (!livePath().isEmpty())
        startDumper();

    _stop.reset();
    const auto type = QMTimerController::typeOf(_timer.stop);
    if (type != QMTimerController::AtDate && type != QMTimerController::After)
        return;
    _stop = QMTimerController::momentOf(_timer.stop);
    if (_stop->secondsLeft() <= 0) {
        _stop.reset();
        QMErrorPresenter::showMessage(
            tr("The timer was scheduled to stop before recording started. Recording "
               "will continue until it is stopped by the user."),
            {}, window());
    }
    _stopTimer.start(100ms);
}

void QMSoundRecorderDocument::startDumper() {
    _live.format = format();
    _dumper = std::make_unique<QMSoundDumper>(
        _take, QMSoundDumper::File{.path = livePath(),
                                   .format = _live.format,
                                   .metadata = metadata(),
                                   .replaces = std::exchange(_replaced, {}) == livePath()});
    connect(_dumper.get(), &QMSoundDumper::ended, this, &QMSoundRecorderDocument::dumperEnded);
}

// --- Ending

void QMSoundRecorderDocument::checkStop() {
    if (!_stop || _stop->secondsLeft() > 0)
        return;
    _stopTimer.stop();
    _recorder.stopRecording();
}

void QMSoundRecorderDocument::stopRecording() {
    if (!_waitingFor.isEmpty())
        return stopWaiting();
    _isStoppedByUser = true;
    _stopTimer.stop();
    _recorder.stopRecording();
}

void QMSoundRecorderDocument::takeEnded(const std::shared_ptr<Take> &take,
                                        const std::optional<platform::Error> &error) {
    _stopTimer.stop();
    if (take != _take) // the recorder had only waited for sound
        return tellFinished();
    if (error)
        QMErrorPresenter::showMessage(QMSoundRecorder::textForFailure(), error->text, window());
    else if (!_isStoppedByUser && !_timer.stopText().isEmpty())
        _endedBy = tr("Ended %1").arg(_timer.stopText());
    if (_hasSound) // its file was complete before
        tellFinished();
    else if (!_dumper)
        finish(false);
}

void QMSoundRecorderDocument::dumperEnded(const std::optional<platform::Error> &error) {
    QMSoundDumper *dumper = _dumper.release();
    dumper->deleteLater(); // deleted later, because this is called from its signal
    if (error && !error->isCancelled()) {
        const QString rest =
            _recorder.isRecording() ? ' ' + tr("The recording goes on without the file.") : "";
        QMErrorPresenter::showMessage(
            tr("The recording could not be saved to '%1'.").arg(QFileInfo(livePath()).fileName()),
            error->text + rest, window());
    }
    _live.hasTracks = dumper->isWhole();
    // A later save adds what the file lacks. But if it would have to mix the tracks, this isn't the
    // document's file.
    const bool isFile =
        !error && dumper->paths().size() == 1 && (_live.hasTracks || !_live.format->mixes(_take->tracks()));
    if (isFile)
        setPath(dumper->paths().front());
    if (_take->isFinished())
        finish(isFile && _live.hasTracks && _take->markers().empty());
}

void QMSoundRecorderDocument::finish(bool isWholeInFile) {
    _hasSound = _take->length() > 0; // false if the device was missing all the time
    if (isWholeInFile || !_hasSound)
        setSaved(state());
    Q_EMIT changed();
    tellFinished();
}

/// Notes that the take is saved, which the user may have done, too.
void QMSoundRecorderDocument::noteIfSaved() {
    if (_hasSound && !isEdited())
        noteSaved(*_take);
}

/// Calls the waiting jobs later, because they may delete this object, from whose recorder the call comes.
void QMSoundRecorderDocument::tellFinished() {
    for (const platform::Job &job : std::exchange(_whenFinished, {}))
        platform::inMainAfter(0, job);
}

void QMSoundRecorderDocument::whenFinished(const platform::Job &job) {
    if (!_recorder.isRecording() && !_dumper)
        return job();
    _whenFinished.push_back(job);
    stopRecording();
}

/// Asks whether a recording may end that is running or waits for its beginning, and answers when its file is
/// complete.
void QMSoundRecorderDocument::finishWork(const Answer &finished) {
    const bool isWaiting = !_waitingFor.isEmpty();
    if (!isWaiting && (!_recorder.isRecording() || _recorder.isEnding()))
        return whenFinished([finished] { finished(true); });
    const auto self = std::static_pointer_cast<QMSoundRecorderDocument>(shared_from_this());
    const auto answered = [self, finished](QMErrorPresenter::Answer answer) {
        if (answer != QMErrorPresenter::Second)
            return finished(false);
        if (!self->_waitingFor.isEmpty())
            self->stopWaiting();
        self->whenFinished([finished] { finished(true); });
    };
    QMErrorPresenter::Info question = {.message = tr("A recording is running"),
                                       .description = tr("It ends when you close the recorder."),
                                       .buttons = {tr("Keep Recording"), tr("Stop Recording")},
                                       .escape = QMErrorPresenter::First};
    if (isWaiting) {
        question.message = tr("A recording is about to begin");
        question.description = tr("It only begins while the recorder is open.");
        question.buttons = {tr("Keep Waiting"), tr("Don't Record")};
    }
    QMErrorPresenter::showInfo(question, window(), answered);
}

void QMSoundRecorderDocument::close() {
    _recorder.stopRunning();
    Document::close();
}

// --- Saving and opening

bool QMSoundRecorderDocument::validate(platform::CommandItem &item) {
    // While the recorder is waiting, the next take might replace this one before the user has chosen a file.
    const bool canSave = _hasSound && _waitingFor.isEmpty();
    return (canSave || !item.command.startsWith("saveDocument")) && Document::validate(item);
}

void QMSoundRecorderDocument::saveWhereChosen(SaveKind kind, const Answer &saved) {
    const QVariantMap tags = tagsOf(*_take, metadata());
    auto *panel = new QMSoundSaveController({_take->tracks(), tags, format()}, window());
    panel->setAttribute(Qt::WA_DeleteOnClose);
    panel->setWindowTitle(kind == SaveKind::SaveTo ? tr("Save a Copy") : tr("Save As"));
    panel->setFormat(format());
    panel->setDirectory(recentFolder());
    panel->setName(nameWithoutExtension());
    const auto self = std::static_pointer_cast<QMSoundRecorderDocument>(shared_from_this());
    connect(panel, &QDialog::finished, this, [self, panel, kind, saved](int result) {
        if (result != QDialog::Accepted) {
            saved(false);
            return;
        }
        self->_metadata = withChanges(self->_metadata, panel->changes());
        self->_file.setValue("format", panel->format()->formatName());
        self->save(panel->selectedFiles().value(0), kind, saved);
    });
    panel->open();
}

/// Returns how to save. If the live file lacks only tags, only these are written.
Document::Writing QMSoundRecorderDocument::prepareToWrite(const QString &path, SaveKind kind) {
    const bool isLive = kind == SaveKind::Save;
    const auto format = isLive ? _live.format : this->format();
    const bool hasSound =
        isLive && takeFile().missing == TakeFile::Tags && format->properties().canEditMetadata;
    return [=, tracks = _take->tracks(), tags = tagsOf(*_take, metadata())] {
        const auto task = std::make_shared<QMFileTaskController>(path);
        task->startTaskWithName(tr("Write file '%1'").arg(QFileInfo(path).fileName()));
        platform::Result<> written = hasSound ? format->setMetadata(tags, path, path, *task)
                                              : format->writer()->writeTracks(tracks, path, tags, *task);
        task->stopTask();
        return written;
    };
}

/// Returns the state of the document's file, as it is on the disk now.
TakeFile QMSoundRecorderDocument::takeFile() const {
    if (!Document::file().exists() || Document::file() != FileState::of(path()))
        return {};
    if (!isEdited())
        return {path()};
    return {path(), _live.hasTracks ? TakeFile::Tags : TakeFile::Tracks};
}

void QMSoundRecorderDocument::openSound() {
    const auto self = std::static_pointer_cast<QMSoundRecorderDocument>(shared_from_this());
    whenFinished([self] { self->openTake(); });
}

void QMSoundRecorderDocument::openTake() {
    const auto &open = Documents::shared().all();
    const bool isClosed = std::ranges::find(open, shared_from_this()) == open.end(); // the user asked twice
    if (isClosed || !_hasSound)
        return;
    ::openTake(*_take, takeFile(), nameWithoutExtension(), metadata());
    close();
}

#include "moc_QMSoundRecorderDocument.cpp"

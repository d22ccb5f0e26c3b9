#include "app/recording/QMRecorderWindow.h"

#include "app/recording/GrowingWaveform.h"
#include "app/recording/InputLevels.h"
#include "app/recording/LengthLabel.h"
#include "app/recording/MarkerKeys.h"
#include "app/recording/QMSoundRecorderDocument.h"
#include "app/shell/MainMenu.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/base/TempFilesVolume.h"
#include "framework/controls/QMNotificationView.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/inputs/QMSoundDeviceController.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/DefaultsSettings.h"
#include "platform/desktop/Forms.h"
#include "platform/desktop/TabKey.h"
#include "platform/system/Folders.h"
#include "platform/system/UserDefaults.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QVBoxLayout>
#include <algorithm>

using namespace std::chrono_literals;

static constexpr const char *RecordPane = "QMRecorder-ARecord", *SourcePane = "QMRecorder-CSource",
                            *FilePane = "QMRecorder-DFile", *TimerPane = "QMRecorder-ETimer",
                            *QualityPane = "QMRecorder-BQuality";

static QWidget *loadForm() {
    auto *form = new QWidget;
    platform::loadForm("RecordWindow", form);
    return form;
}

QMRecorderWindow::QMRecorderWindow(const std::shared_ptr<QMSoundRecorderDocument> &document) :
    QMRecorderWindow(document, loadForm()) {}

QMRecorderWindow::QMRecorderWindow(const std::shared_ptr<QMSoundRecorderDocument> &document, QWidget *form) :
    VLPreferenceWindowController("QMRecordPane", form->findChild<QWidget *>("fixedView")),
    _document(document),
    _form(form) {
    QMVelmoraApplication::sharedInstance().mainMenu().showIn(menuBar());
    resize(600, 1);
    addPanes();
    prepareFixedView();
    prepareRecordPane();
    prepareQualityPane();
    prepareSourcePane();
    prepareFilePane();
    prepareTimingPane();
    shouldSelect = [this](const QString &pane) { return mayShow(pane); };

    connect(document.get(), &QMSoundRecorderDocument::changed, this, &QMRecorderWindow::showState);
    connect(document.get(), &Document::nameChanged, this, &QMRecorderWindow::showTitle);
    connect(document.get(), &Document::editedChanged, this, &QMRecorderWindow::showTitle);
    connect(&_timer, &QTimer::timeout, this, &QMRecorderWindow::tellState);
    _timer.start(500ms);
    selectPane(RecordPane);
    showState();
    _record->setFocus();
}

/// Deletes the widgets first, because they use the document until they are deleted.
QMRecorderWindow::~QMRecorderWindow() { delete takeCentralWidget(); }

template <class Widget> Widget *QMRecorderWindow::find(const char *name) const {
    if (auto *widget = _form->findChild<Widget *>(name))
        return widget;
    return findChild<Widget *>(name);
}

const platform::CommandTable &QMRecorderWindow::commands() const {
    static const auto table = platform::CommandTable().add("addMarker:", &QMRecorderWindow::addMarker);
    return table;
}

bool QMRecorderWindow::validate(platform::CommandItem &) { return _document->recorder().canMark(); }

void QMRecorderWindow::addMarker() { addMarkerNow(_document->recorder()); }

platform::CommandTarget *QMRecorderWindow::nextTarget() const { return _document.get(); }

void QMRecorderWindow::addPanes() {
    const struct {
        const char *identifier;
        QString label;
        const char *icon, *view;
    } panes[] = {{RecordPane, tr("Record"), "record", "recordView"},
                 {QualityPane, tr("Quality"), "settings", "qualityView"},
                 {SourcePane, tr("Source"), "input", "sourceView"},
                 {FilePane, tr("File"), "save", "fileView"},
                 {TimerPane, tr("Timing"), "timer", "timerView"}};
    int number = 0;
    for (const auto &[identifier, label, icon, name] : panes) {
        auto *view = find<QWidget>(name);
        addPane({.identifier = identifier,
                 .label = label,
                 .icon = platform::tintedIcon(QString(":/icons/%1.svg").arg(icon)),
                 .make = [view] { return view; },
                 .didSelect =
                     [this, view] {
                         orderForTab(*view);
                         followPane();
                     }});
        auto *key = new QShortcut(QKeySequence(Qt::CTRL | Qt::Key(Qt::Key_1 + number++)), this);
        connect(key, &QShortcut::activated, this,
                [this, identifier = identifier] { selectPane(identifier); });
    }
}

void QMRecorderWindow::bind(const char *view, platform::Settings *settings) {
    _binders.push_back(new platform::Binder(find<QWidget>(view), settings));
}

// --- Panes

void QMRecorderWindow::prepareFixedView() {
    find<LengthLabel>("displaySize")->follow(&_document->recorder());
    platform::keepFocusFromMouse(*find<QWidget>("fixedView"));
    _record = find<QPushButton>("record");
    connect(_record, &QPushButton::clicked, this, &QMRecorderWindow::pressRecord);
    auto *stop = find<QPushButton>("stop");
    connect(stop, &QPushButton::clicked, _document.get(), &QMSoundRecorderDocument::stopRecording);
    connect(new QShortcut(Qt::CTRL | Qt::Key_Period, this), &QShortcut::activated, stop, &QPushButton::click);
    connect(find<QPushButton>("open"), &QPushButton::clicked, _document.get(),
            &QMSoundRecorderDocument::openSound);
}

void QMRecorderWindow::prepareRecordPane() {
    auto *waveform = find<GrowingWaveform>("waveform");
    waveform->follow(&_document->recorder());
    _notification = new QMNotificationView(waveform, 5);
    _notification->setFontSize(20);
    bind("recordView", new platform::DefaultsSettings(this));
    platform::keepFocusFromMouse(*find<QWidget>("recordView"));
    _recordKey = platform::useSpace(*this, [this] { pressRecord(); });
    addMarkerKeys(this, _document->recorder());
}

void QMRecorderWindow::prepareQualityPane() {
    bind("qualityView", &_document->quality());
    connect(find<QPushButton>("adjust"), &QPushButton::clicked, this, [this] {
        _document->recorder().source()->adjustHardwareToRate(_document->recorder().quality().rate());
    });
}

void QMRecorderWindow::prepareSourcePane() {
    _inputs = new QMSoundDeviceController;
    _inputs->setDirection(QMChannelMap::Input);
    find<QWidget>("sourceView")->layout()->addWidget(_inputs);
    connect(_inputs, &QMSoundDeviceController::listChanged, this, [this] { followSource({}); });
    connect(_inputs, &QMSoundDeviceController::deviceChosen, this, [this](const QMDeviceDescription &device) {
        platform::UserDefaults::standard().setValue("QMInputDeviceSummary", device.summary());
        followSource({});
    });
    platform::Notifications::observe(this, QMSoundSourceFactory::SettingsChanged, nullptr,
                                     &QMRecorderWindow::followSource);
}

/// Follows the inputs. A missing device that the user had chosen may be back, and another window may have
/// changed a device's settings. A recording that is running or waiting keeps its own settings.
void QMRecorderWindow::followSource(const platform::Notice &) {
    const QMDeviceDescription *device = _inputs->deviceDescription();
    if (device && _document->waitingFor().isEmpty())
        _document->recorder().setInputDevice(*device, _inputs->deviceSettings());
}

void QMRecorderWindow::prepareFilePane() {
    auto *formats = find<QComboBox>("format");
    for (const auto &format : QMSoundDumper::formats())
        formats->addItem(format->localizedFormatName(), format->formatName());
    bind("fileView", &_document->file());
    connect(find<QPushButton>("formatSettings"), &QPushButton::clicked, _document.get(),
            &QMSoundRecorderDocument::askForFormatSettings);
    for (platform::Settings *settings : {&_document->file(), &_document->quality()})
        connect(settings, &platform::Settings::changed, this, &QMRecorderWindow::showFormat);
    connect(find<QCheckBox>("writeRealTime"), &QCheckBox::clicked, this, [this](bool writes) {
        auto *name = find<QLineEdit>("name");
        if (!writes)
            return;
        name->setFocus();
        name->setSelection(0, int(_document->nameWithoutExtension().size()));
    });
    showFormat();
}

void QMRecorderWindow::prepareTimingPane() {
    bind("startView", &_document->timer().start);
    bind("stopView", &_document->timer().stop);
    bind("leadView", new platform::DefaultsSettings(this));
}

void QMRecorderWindow::showFormat() {
    const auto format = _document->format();
    find<QPushButton>("formatSettings")->setEnabled(format && format->properties().hasSettings);
    find<QLabel>("firstTrackOnly")
        ->setVisible(_document->file().value("writeRealTime").toBool() && !_document->liveFileHoldsTracks());
}

// --- Changing panes

/// Returns whether another pane may be shown. First takes over values that are still being typed.
bool QMRecorderWindow::mayShow(const QString &pane) {
    if (!std::ranges::all_of(_binders, &platform::Binder::commit))
        return false;
    const QString refusal = refusalOf(pane);
    if (refusal.isEmpty())
        return true;
    QMErrorPresenter::showMessage(refusal, {}, this);
    return false;
}

/// Returns why a pane can't be shown during a recording, or why the current one can't be left. The text is
/// empty if there is no reason.
QString QMRecorderWindow::refusalOf(const QString &pane) const {
    if (_document->recorder().isRecording()) {
        if (pane == QualityPane)
            return tr("The sound quality cannot be changed while recording is in progress.");
        if (pane == SourcePane)
            return tr("The input source cannot be changed while recording is in progress.");
        if (pane == FilePane)
            return tr("The file attributes cannot be changed while recording is in progress.");
        if (pane == TimerPane)
            return tr("The timer cannot be changed while recording is in progress.");
        return {};
    }
    if (activePane() == FilePane && _document->file().value("writeRealTime").toBool() &&
        _document->livePath().isEmpty())
        return tr("Please enter a valid filename.");
    const QMTimerController &timer = _document->timer();
    if (activePane() != TimerPane || QMTimerController::typeOf(timer.start) != QMTimerController::AtDate)
        return {};
    const QDateTime start = timer.start.value("date").toDateTime();
    if (start < QDateTime::currentDateTime())
        return tr("The timer cannot be scheduled to a past date.");
    if (QMTimerController::typeOf(timer.stop) == QMTimerController::AtDate &&
        start > timer.stop.value("date").toDateTime())
        return tr("The timer cannot be scheduled to stop before it starts.");
    return {};
}

// --- Recording

/// Shows the recording pane first, which refuses if the current pane has an invalid value: the user would
/// think that it counts.
void QMRecorderWindow::pressRecord() {
    if (_document->recorder().isRecording())
        _document->recorder().togglePause();
    else if (selectPane(RecordPane))
        _document->startRecording();
}

/// Puts the fixed controls behind those of the pane in the order of the Tab key, as one reads them.
void QMRecorderWindow::orderForTab(const QWidget &pane) {
    QWidget *last = nullptr;
    for (QWidget *each :
         pane.findChildren<QWidget *>() + find<QWidget>("fixedView")->findChildren<QWidget *>()) {
        if (!(each->focusPolicy() & Qt::TabFocus) || each->focusProxy())
            continue;
        if (last)
            setTabOrder(last, each);
        last = each;
    }
}

void QMRecorderWindow::followPane() {
    _recordKey->setEnabled(activePane() == RecordPane);
    if (activePane() == RecordPane)
        _record->setFocus(); // the focus of the last pane would go to any other button, which takes the key
    if (activePane() == TimerPane && !_document->waitingFor().isEmpty())
        _document->stopWaiting(); // the user is about to change what it waits for
    showTitle();
}

void QMRecorderWindow::showTitle() {
    setWindowTitle(_document->windowTitle() + "[*]");
    setWindowModified(_document->isEdited());
}

void QMRecorderWindow::showState() {
    followSource({});
    const QMSoundRecorder &recorder = _document->recorder();
    const bool canPause = recorder.isRecording() && !recorder.isPaused();
    _record->setText(canPause ? tr("Pa&use") : tr("&Record"));
    _record->setIcon(platform::tintedIcon(canPause ? ":/icons/pause.svg" : ":/icons/record.svg"));
    // A disabled button hands the focus to another one, which would then take the space bar.
    if (_document->isFinishing() && focusWidget() == _record)
        _record->clearFocus();
    _record->setEnabled(!_document->isFinishing());
    if (_record->isEnabled() && !focusWidget())
        _record->setFocus();
    const bool isWaiting = !_document->waitingFor().isEmpty();
    find<QPushButton>("stop")->setEnabled(recorder.isRecording() || isWaiting);
    find<QPushButton>("open")->setEnabled(recorder.isRecording() || (_document->hasSound() && !isWaiting));
    find<InputLevels>("levels")->setSource(recorder.source());
    find<QCheckBox>("playThrough")->setEnabled(recorder.source() && recorder.source()->canPlayThrough());
    tellState();
}

void QMRecorderWindow::tellState() {
    const QMSoundRecorder &recorder = _document->recorder();
    const bool isStuck = recorder.isRecording() && recorder.isStuck();
    QString notice = isStuck ? tr("Nothing comes from the input") : _document->waitingFor();
    if (notice.isEmpty())
        notice = _document->endedBy();
    _notification->setMessage(notice);
    _notification->setVisible(!notice.isEmpty());
    find<QLabel>("state")->setText(stateText());
    const auto &source = recorder.source();
    find<QLabel>("source")->setText(source ? tr("Source: %1").arg(source->title()) : QString());
    find<QLabel>("hardwareQuality")->setText(source ? source->hardwareQuality() : QString());
}

/// Returns the most important information: what the timer does by itself, and a problem, or else the
/// remaining room.
QString QMRecorderWindow::stateText() {
    const QString trouble = _document->recorder().trouble();
    return (_document->timerText() + ' ' + (trouble.isEmpty() ? roomLeft() : trouble)).trimmed();
}

int64_t QMRecorderWindow::spaceOn(const QString &volume) {
    Space &space = _spaces[volume];
    const bool isAnswered = space.answer.state.valid() && space.answer.isThere();
    if (isAnswered)
        space.bytes = space.answer.state.get().availableSpace;
    if (!space.answer.state.valid() ||
        (isAnswered && std::chrono::steady_clock::now() - space.answer.askedAt > 5s))
        space.answer = platform::askVolume({.path = volume});
    return space.bytes;
}

/// Returns for how long one can record until a disk is full, or an empty text while that isn't known.
QString QMRecorderWindow::roomLeft() {
    const QMSoundRecorder &recorder = _document->recorder();
    const double track = recorder.quality().rate() * recorder.quality().sample(),
                 take = recorder.quality().rate() * recorder.quality().bytes() *
                        QMRecorderSource::channelsOf(recorder.configuration());
    const platform::Result<QString> folder = platform::temporaryFolder(tempFilesVolume());
    if (!folder)
        return folder.error().text;
    std::map<QString, double> bytesPerSecond = {{platform::volumePath(*folder), take}};
    if (_document->fillsLiveFile())
        bytesPerSecond[platform::volumePath(_document->livePath())] +=
            _document->liveFileHoldsTracks() ? take : track;
    double seconds = std::numeric_limits<double>::max();
    for (const auto &[volume, bytes] : bytesPerSecond) {
        const int64_t space = spaceOn(volume);
        if (space < 0)
            return {};
        seconds = std::min(seconds, double(space) / bytes);
    }
    if (seconds < 120)
        return seconds < 60 ? tr("There is room for less than a minute.") : tr("There is room for a minute.");
    return seconds < 2 * 3600 ? tr("There is room for %1 minutes.").arg(int(seconds / 60))
                              : tr("There is room for %1 hours.").arg(int(seconds / 3600));
}

#include "moc_QMRecorderWindow.cpp"

#include "app/recording/RecordPanel.h"

#include "app/recording/InputLevels.h"
#include "app/recording/LengthLabel.h"
#include "app/recording/MarkerKeys.h"
#include "app/recording/QMSoundRecordController.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/DefaultsSettings.h"
#include "platform/desktop/Forms.h"
#include "platform/desktop/TabKey.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>

using namespace std::chrono_literals;

static constexpr int Width = 460;

static KnownMarkers markersKnownTo(const QMSoundRecordController &controller) {
    return {.before = controller.markersBefore(), .all = controller.documentMarkers().markers()};
}

RecordPanel::RecordPanel(QMSoundRecordController &controller) : _controller(controller) {
    platform::loadForm("RecordPanel", this);
    setFrameShape(StyledPanel);
    setAutoFillBackground(true);
    new platform::Binder(this, new platform::DefaultsSettings(this));

    QMSoundRecorder &recorder = *controller.recorder();
    findChild<LengthLabel *>("displaySize")->follow(&recorder);
    findChild<InputLevels *>("levels")->setSource(recorder.source());
    addMarkerKeys(this, recorder, markersKnownTo(controller));
    _pause = findChild<QPushButton *>("pause");
    setFocusProxy(_pause);
    platform::keepFocusFromMouse(*this);
    auto *stop = findChild<QPushButton *>("stop"), *cancel = findChild<QPushButton *>("cancel");
    connect(_pause, &QPushButton::clicked, &controller, &QMSoundRecordController::togglePause);
    connect(stop, &QPushButton::clicked, &controller, &QMSoundRecordController::stop);
    connect(cancel, &QPushButton::clicked, &controller, &QMSoundRecordController::cancel);
    platform::useSpace(*this, [this] { _pause->click(); });
    addKey(Qt::Key_Return, stop);
    addKey(Qt::Key_Enter, stop);
    addKey(Qt::Key_Escape, cancel);

    connect(&recorder, &QMSoundRecorder::changed, this, &RecordPanel::showState);
    connect(&controller, &QMSoundRecordController::changed, this, &RecordPanel::showState);
    connect(&_timer, &QTimer::timeout, this, &RecordPanel::showInput);
    _timer.start(100ms);
    showState();
}

QSize RecordPanel::sizeHint() const { return {Width, QFrame::sizeHint().height()}; }

const platform::CommandTable &RecordPanel::commands() const {
    static const auto table = platform::CommandTable().add("addMarker:", &RecordPanel::addMarker);
    return table;
}

bool RecordPanel::validate(platform::CommandItem &) {
    return _controller.recorder() && _controller.recorder()->canMark();
}

void RecordPanel::addMarker() { addMarkerNow(*_controller.recorder(), markersKnownTo(_controller)); }

/// Makes the focus visible from the beginning, so that people see which button the space bar presses.
void RecordPanel::showEvent(QShowEvent *) { window()->setAttribute(Qt::WA_KeyboardFocusChange); }

/// Adds a shortcut for a button. It takes precedence over the meaning that the key has for other buttons.
void RecordPanel::addKey(const QKeySequence &key, QPushButton *button) {
    auto *shortcut = new QShortcut(key, this);
    shortcut->setAutoRepeat(false);
    connect(shortcut, &QShortcut::activated, button, &QPushButton::click);
    button->setToolTip(key.toString(QKeySequence::NativeText));
}

void RecordPanel::showState() {
    const QMSoundRecorder *recorder = _controller.recorder();
    if (!recorder)
        return;
    const bool canPause = _controller.willStart() || (recorder->isRecording() && !recorder->isPaused());
    _pause->setText(canPause ? tr("Pa&use") : tr("&Record"));
    _pause->setIcon(platform::tintedIcon(canPause ? ":/icons/pause.svg" : ":/icons/record.svg"));
    findChild<QCheckBox *>("playThrough")
        ->setEnabled(recorder->source() && recorder->source()->canPlayThrough());
    showInput();
}

void RecordPanel::showInput() {
    const QMSoundRecorder *recorder = _controller.recorder();
    if (!recorder)
        return;
    const QString trouble = recorder->trouble();
    findChild<QLabel *>("source")->setText(recorder->source() ? tr("from %1").arg(recorder->source()->title())
                                                              : QString());
    findChild<QLabel *>("state")->setText(trouble.isEmpty() ? lastMarker() : trouble);
}

QString RecordPanel::lastMarker() const {
    const auto &take = _controller.recorder()->take();
    if (!take || take->markers().empty())
        return {};
    const QMMarker &last = take->markers().back();
    const QString time = QMSoundUnitManager::stringForLength(last.position, take->quality().rate(), 0);
    return tr("%1 at %2").arg(last.name, time);
}

#include "moc_RecordPanel.cpp"

#include "app/recording/RecordPanel.h"

#include "app/recording/InputLevels.h"
#include "app/recording/LengthLabel.h"
#include "app/recording/MarkerKeys.h"
#include "app/recording/QMSoundRecordController.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/DefaultsSettings.h"
#include "platform/desktop/Forms.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QShortcut>

using namespace std::chrono_literals;

static constexpr int Width = 460;

RecordPanel::RecordPanel(QMSoundRecordController &controller) : _controller(controller) {
    platform::loadForm("RecordPanel", this);
    setFrameShape(StyledPanel);
    setAutoFillBackground(true);
    setFocusPolicy(Qt::StrongFocus);
    new platform::Binder(this, new platform::DefaultsSettings(this));

    QMSoundRecorder &recorder = *controller.recorder();
    findChild<LengthLabel *>("displaySize")->follow(&recorder);
    findChild<InputLevels *>("levels")->setSource(recorder.source());
    addMarkerKeys(this, recorder, controller.markersBefore());
    _input = findChild<QLabel *>("source");
    _pause = findChild<QPushButton *>("pause");
    auto *stop = findChild<QPushButton *>("stop"), *cancel = findChild<QPushButton *>("cancel");
    connect(_pause, &QPushButton::clicked, &controller, &QMSoundRecordController::togglePause);
    connect(stop, &QPushButton::clicked, &controller, &QMSoundRecordController::stop);
    connect(cancel, &QPushButton::clicked, &controller, &QMSoundRecordController::cancel);
    addKey(Qt::Key_Space, _pause);
    addKey(Qt::Key_Return, stop);
    addKey(Qt::Key_Enter, stop);
    addKey(Qt::Key_Escape, cancel);

    connect(&recorder, &QMSoundRecorder::changed, this, &RecordPanel::showState);
    connect(&controller, &QMSoundRecordController::changed, this, &RecordPanel::showState);
    connect(&_timer, &QTimer::timeout, this, &RecordPanel::showInput);
    _timer.start(500ms);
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

void RecordPanel::addMarker() { addMarkerNow(*_controller.recorder(), _controller.markersBefore()); }

/// The letters of its buttons come before those of the menu bar.
bool RecordPanel::event(QEvent *event) {
    if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress)
        return QFrame::event(event);
    const QKeySequence key = static_cast<QKeyEvent *>(event)->keyCombination();
    for (auto *button : findChildren<QAbstractButton *>()) {
        if (!button->isEnabled() || QKeySequence::mnemonic(button->text()) != key)
            continue;
        if (event->type() == QEvent::KeyPress)
            button->click();
        event->accept();
        return true;
    }
    return QFrame::event(event);
}

/// As a shortcut it comes before what other buttons do with it.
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
    _pause->setText(canPause ? tr("&Pause") : tr("&Record"));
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
    const QString name = recorder->source() ? recorder->source()->device().text("source") : QString();
    _input->setText(trouble.isEmpty() ? tr("from %1").arg(name) : trouble);
}

#include "moc_RecordPanel.cpp"

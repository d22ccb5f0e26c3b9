#include "app/repair/QMRepairCentre.h"

#include "app/document/QMSoundDocument.h"
#include "app/repair/CrackFinder.h"
#include "app/repair/QMInterpolateAction.h"
#include "app/repair/QMRepairSource.h"
#include "app/repair/QMRepairView.h"
#include "app/shell/Documents.h"
#include "framework/controls/QMDisplaySlider.h"
#include "framework/effects/QMFadingsEffect.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMSoundPlayer.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/DefaultsSettings.h"
#include "platform/desktop/ForeignWindows.h"
#include "platform/desktop/Forms.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QKeyEvent>
#include <QPushButton>
#include <QSlider>
#include <cmath>

using platform::Notifications;
using Channels = QMInterpolateAction::Channels;

static constexpr double Tick = 0.031; ///< the seconds between two movements of the shuttle

namespace {

/// A slider that returns to its middle when the mouse button is released.
class Shuttle : public QMDisplaySlider {
protected:
    void mouseReleaseEvent(QMouseEvent *event) override {
        QMDisplaySlider::mouseReleaseEvent(event);
        setValue(0);
    }
    void keyReleaseEvent(QKeyEvent *event) override {
        QMDisplaySlider::keyReleaseEvent(event);
        if (!event->isAutoRepeat())
            setValue(0);
    }
    void focusOutEvent(QFocusEvent *event) override {
        QMDisplaySlider::focusOutEvent(event);
        setValue(0);
    }
    void wheelEvent(QWheelEvent *event) override { event->ignore(); }
};

} // namespace

QMRepairCentre::QMRepairCentre() : QMPaletteDelegate("QMRepairCentre") {
    platform::loadForm("RepairCentre", this);
    auto *column = static_cast<QBoxLayout *>(layout());
    column->insertWidget(0, _view = new QMRepairView, 1);
    column->insertWidget(1, _speed = new Shuttle);
    _zoom = findChild<QSlider *>("zoom");
    _channels = findChild<QComboBox *>("repairType");
    _find = findChild<QPushButton *>("findNext");
    _interpolate = findChild<QPushButton *>("interpolate");
    _original = {findChild<QPushButton *>("previewOriginal"), tr("Preview Original"), false};
    _repaired = {findChild<QPushButton *>("previewRepaired"), tr("Preview Repaired"), true};
    bindControls();
    connect(&Documents::shared(), &Documents::currentChanged, this, &QMRepairCentre::followDocument);
    followDocument();
    awake();
}

QMRepairCentre::~QMRepairCentre() {
    stopPreview(_original);
    stopPreview(_repaired);
}

const platform::CommandTable &QMRepairCentre::commands() const {
    static const auto table =
        platform::CommandTable(QMPaletteDelegate::commands()).add("togglePalette:", &QMRepairCentre::toggle);
    return table;
}

/// Opens or closes the palette. An open palette gets the focus, so that its keys work at once.
void QMRepairCentre::toggle() {
    togglePalette();
    if (isVisible())
        activateWindow();
}

void QMRepairCentre::bindControls() {
    new platform::Binder(this, new platform::DefaultsSettings(this));
    for (const int channels : {Channels::Selected, Channels::Left, Channels::Right})
        _channels->setItemData(channels % Channels::Selected, channels);
    connect(_find, &QPushButton::clicked, this, &QMRepairCentre::findNext);
    connect(_interpolate, &QPushButton::clicked, this,
            [this] { interpolate(_channels->currentData().toInt()); });
    for (Preview *preview : {&_original, &_repaired})
        connect(preview->button, &QPushButton::clicked, this, [=, this] { togglePreview(*preview); });
    connect(_zoom, &QSlider::valueChanged, this, [this] { _view->centre(zoom()); });

    _speed->setRange(-100, 100);
    _speed->setPageStep(25);
    _speed->setAccessibleName(tr("Shuttle"));
    _speed->setToolTip(tr("Move through the sound, the faster the farther from the middle"));
    _speed->setDisplay([this](double) { return tr("%1 frames a second").arg(std::lround(step() / Tick)); });
    _shuttle.setInterval(std::chrono::milliseconds(std::lround(1000 * Tick)));
    connect(&_shuttle, &QTimer::timeout, this, &QMRepairCentre::moveSelection);
    connect(_speed, &QSlider::valueChanged, this,
            [this](int speed) { speed == 0 ? _shuttle.stop() : _shuttle.start(); });
}

// --- Following the track

std::shared_ptr<QMTrack> QMRepairCentre::track() const {
    return _document ? _document->currentTrack() : nullptr;
}

void QMRepairCentre::followDocument() {
    if (_document)
        _document->disconnect(this);
    _document = QMSoundDocument::current().get();
    if (_document) {
        connect(_document, &QMSoundDocument::currentTrackChanged, this, &QMRepairCentre::showTrack);
        connect(_document, &QMSoundDocument::selectionChanged, this, &QMRepairCentre::showSelection);
        connect(_document, &QMSoundDocument::changed, this, &QMRepairCentre::showSelection);
    }
    showTrack();
}

void QMRepairCentre::showEvent(QShowEvent *event) {
    QMPaletteDelegate::showEvent(event);
    showTrack();
}

void QMRepairCentre::hideEvent(QHideEvent *event) {
    QMPaletteDelegate::hideEvent(event);
    showTrack();
}

void QMRepairCentre::showTrack() {
    _speed->setValue(0);
    const auto track = isVisible() ? this->track() : nullptr;
    _view->setSound(track ? track->sound() : nullptr);
    _channels->setEnabled(track && track->sound()->quality().channels() > 1);
    showSelection();
}

bool QMRepairCentre::canRepair() const {
    const auto track = this->track();
    return track && QMInterpolateAction::isShort(track->sound()->selection().length(),
                                                 track->sound()->quality().rate());
}

void QMRepairCentre::showSelection() {
    _find->setEnabled(track() != nullptr);
    _interpolate->setEnabled(canRepair());
    for (const Preview *preview : {&_original, &_repaired})
        preview->button->setEnabled(canRepair() || preview->player);
    _view->centre(zoom());
}

/// Returns the zoom in frames per point. The slider's value is a logarithm in hundredths. Moving it to the
/// right zooms in.
double QMRepairCentre::zoom() const { return std::exp(-_zoom->value() / 100.0); }

// --- Finding

/// Returns the position where the search begins: behind the selection. If the selection extends to the end,
/// for instance after an effect on the whole sound, the search begins at its start.
static int64_t searchStart(const QMSoundSelection &selected, const QMSound &sound) {
    const bool isClick = QMInterpolateAction::isShort(selected.length(), sound.quality().rate());
    return selected.end() < sound.length() || isClick ? selected.end() : selected.start();
}

void QMRepairCentre::findNext() {
    const auto track = this->track();
    if (!track)
        return;
    const auto sound = track->sound();
    if (!_search.expired())
        return QMErrorPresenter::showMessage(tr("A search for clicks is already in progress."));
    if (searchStart(sound->selection(), *sound) >= sound->length())
        return QMErrorPresenter::showMessage(
            tr("The insertion point is already too near the end of the sound."));

    const auto search = std::make_shared<int>();
    _search = search;
    const double sensitivity = platform::UserDefaults::standard().number("QMRepairSensitivity");
    const bool isRepaired = sound->selection() == _repairedPlace;
    const auto find = [search, sensitivity, isRepaired](const auto &track, const QMSoundSelection &selected,
                                                        QMProcessing &task) -> platform::Result<> {
        const auto sound = track->sound();
        const auto found = findCrack(sound->data(), searchStart(selected, *sound), sensitivity, task);
        if (!found)
            return found.error();
        if (*found) {
            sound->offerSelection(**found);
            return {};
        }
        if (isRepaired) // otherwise, the next effect would change nothing but this click
            sound->offerSelection({selected.end(), selected.end(), selected.mask()});
        QMErrorPresenter::showMessage(tr("No more clicks were found."),
                                      tr("Clicks that follow each other closely can hide each other. Select "
                                         "one of these yourself to repair it."));
        return {};
    };
    _document->editInBackground(track, tr("Search for Clicks"), find, true);
}

// --- Listening

void QMRepairCentre::togglePreview(Preview &preview) {
    preview.player ? stopPreview(preview) : startPreview(preview);
}

/// Plays the selection with half a second of the sound on both sides.
void QMRepairCentre::startPreview(Preview &preview) {
    stopPreview(preview);
    const auto track = this->track();
    if (!track || !canRepair())
        return;
    const auto sound = track->sound();
    const double rate = sound->quality().rate();
    const QMSoundSelection selected = sound->selection();
    const QMSoundSelection heard = QMSoundSelection(selected.start(), selected.end())
                                       .extendedBy(int64_t(rate / 2))
                                       .within(sound->length());
    std::shared_ptr<QMAudioSource> source = QMSoundReader::readSound(sound, heard);
    if (preview.isRepaired) {
        const int channels =
            sound->quality().channels() == 2 ? _channels->currentData().toInt() : Channels::Selected;
        const auto repaired = std::make_shared<QMRepairSource>(
            selected.length(), channels == Channels::Selected ? selected.mask() : uint16_t(channels));
        repaired->setSource(source);
        repaired->setMargins(selected.start() - heard.start(), heard.end() - selected.end());
        source = repaired;
    }
    const auto faded = std::make_shared<QMFadingsEffect>();
    faded->setSource(source);
    faded->setTotalLength(heard.length());
    faded->setInLength(int64_t(rate / 10));
    faded->setOutLength(int64_t(rate / 10));
    if (const QVariant volume = track->metadata()->value("volume"); volume.isValid())
        faded->setInAmpl(std::min(volume.toDouble(), 1.0));

    preview.player = std::make_shared<QMSoundPlayer>(faded);
    Notifications::observe(this, QMPlayer::Stopped, preview.player, &QMRepairCentre::showPreviews);
    preview.player->start();
    preview.button->setText(tr("Stop Preview"));
}

void QMRepairCentre::stopPreview(Preview &preview) {
    if (!preview.player)
        return;
    Notifications::ignore(this, QMPlayer::Stopped, preview.player);
    preview.player->stop();
    preview.player = nullptr;
    preview.button->setText(preview.title);
}

void QMRepairCentre::showPreviews(const platform::Notice &) {
    for (Preview *preview : {&_original, &_repaired})
        if (preview->player && !preview->player->isPlaying())
            stopPreview(*preview);
    showSelection();
}

// --- Repairing

void QMRepairCentre::interpolate(int channels) {
    const auto track = this->track();
    if (!track || track->sound()->selection().isEmpty())
        return;
    if (!canRepair())
        return QMErrorPresenter::showMessage(
            tr("Velmora Pro cannot interpolate more than 0.2 seconds of sound."));
    const char *command = channels == Channels::Left    ? "interpolateLeft:"
                          : channels == Channels::Right ? "interpolateRight:"
                                                        : "interpolate:";
    _repairedPlace = track->sound()->selection();
    platform::perform({.command = command}, _document);
}

void QMRepairCentre::chooseChannels(int channels) {
    if (_channels->isEnabled())
        _channels->setCurrentIndex(_channels->findData(channels));
}

/// Returns the frames by which the shuttle moves the selection each time. They increase exponentially with
/// the slider's distance from the middle.
double QMRepairCentre::step() const {
    const double speed = _speed->value() / 100.0;
    return speed == 0 ? 0 : std::copysign(std::max(3 * zoom() * std::exp(5 * std::abs(speed)), 1.0), speed);
}

void QMRepairCentre::moveSelection() {
    const auto track = this->track();
    if (!track)
        return _shuttle.stop();
    const auto sound = track->sound();
    const int64_t place =
        std::clamp(sound->selection().center() + int64_t(step()), int64_t(0), sound->length());
    if (QMSoundSelection(place, place) == sound->selection())
        return _shuttle.stop();
    sound->setSelection({place, place});
    Q_EMIT _document->selectionWanted();
}

void QMRepairCentre::keyPressEvent(QKeyEvent *event) {
    const bool shift = event->modifiers() & Qt::ShiftModifier;
    if (event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier))
        return QMPaletteDelegate::keyPressEvent(event);
    switch (platform::latinKey(*event)) {
    case Qt::Key_N:
        return findNext();
    case Qt::Key_O:
        return startPreview(_original);
    case Qt::Key_P:
        return startPreview(_repaired);
    case Qt::Key_T:
        return interpolate(Channels::Left);
    case Qt::Key_B:
        return interpolate(Channels::Right);
    case Qt::Key_0:
        return chooseChannels(Channels::Selected);
    case Qt::Key_1:
        return chooseChannels(Channels::Left);
    case Qt::Key_2:
        return chooseChannels(Channels::Right);
    case Qt::Key_Z:
        platform::perform({.command = shift ? "redo:" : "undo:"}, _document);
        return;
    case Qt::Key_R:
        if (shift)
            return interpolate(_channels->currentData().toInt());
        break;
    default:
        break;
    }
    QMPaletteDelegate::keyPressEvent(event);
}

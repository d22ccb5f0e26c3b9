#include "app/window/SoundKeys.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/window/EditPreview.h"
#include "app/window/QMSoundWindowController.h"
#include "framework/playback/QMSoundPlayer.h"
#include "platform/desktop/ForeignWindows.h"
#include "platform/system/UserDefaults.h"

#include <QKeyEvent>

using platform::UserDefaults;

static constexpr double PageStep = 0.8;          ///< as a fraction of the visible part
static constexpr double MagnificationStep = 0.5; ///< of the magnification's logarithm
static constexpr float SpeedStep = 0.25f;        ///< octaves

bool SoundKeys::press(const QKeyEvent &event) {
    const Qt::KeyboardModifiers modifiers = event.modifiers() & ~Qt::KeypadModifier;
    const bool shift = modifiers & Qt::ShiftModifier, alt = modifiers & Qt::AltModifier;
    const int key = platform::latinKey(event);
    if (modifiers & (Qt::ControlModifier | Qt::MetaModifier))
        return false;
    switch (key) {
    case Qt::Key_Space:
        return space(shift), true;
    case Qt::Key_Tab:
        return playFromStart(), true;
    case Qt::Key_F6:
        return _window.focusAreas().focusNextArea(!shift), true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Escape:
        return _window.makeCurrentTrackKey(), true;
    case Qt::Key_Plus:
    case Qt::Key_Equal:
    case Qt::Key_Minus: {
        const int direction = key == Qt::Key_Minus ? -1 : 1;
        if (alt)
            _window.setMagnification(_window.magnification() + direction * MagnificationStep);
        else
            _window.perform(direction < 0 ? "zoomOut:" : "zoomIn:");
        return true;
    }
    case Qt::Key_1:
    case Qt::Key_2:
    case Qt::Key_3:
    case Qt::Key_4:
        return _window.recallZoom(key, alt);
    case Qt::Key_Up:
        return changeSpeed(SpeedStep);
    case Qt::Key_Down:
        return changeSpeed(-SpeedStep);
    default:
        return pressPlace(key) || (!alt && pressLetter(key, shift));
    }
}

bool SoundKeys::pressPlace(int key) {
    const double page = PageStep * _window.display() / _window.zoomLevel();
    switch (key) {
    case Qt::Key_Home:
        return _window.scrollTo(0), true;
    case Qt::Key_End:
        return _window.scrollTo(_window.length()), true;
    case Qt::Key_PageUp:
        return _window.scrollBy(page), true;
    case Qt::Key_PageDown:
        return _window.scrollBy(-page), true;
    default:
        return false;
    }
}

bool SoundKeys::pressLetter(int key, bool shift) {
    if (key == Qt::Key_Delete || key == Qt::Key_Backspace)
        return _window.perform("clear:");
    if (key == Qt::Key_S && shift)
        return _window.perform("silence:");
    if (const char *repair = key == Qt::Key_T   ? "interpolateLeft:"
                             : key == Qt::Key_B ? "interpolateRight:"
                             : key == Qt::Key_R ? "interpolate:"
                                                : nullptr;
        repair && !shift)
        return _window.perform(repair);
    if (key == Qt::Key_N && !shift)
        return selectNextTrack(), true;
    return preview(key, shift);
}

void SoundKeys::space(bool fromCurrentTrack) {
    const bool wasPlaying = _window.soundDocument()->playback().isPlaying();
    if (fromCurrentTrack && !wasPlaying)
        return void(_window.perform("playFromCurrent:"));
    _window.perform("togglePause:");
    if (!fromCurrentTrack && wasPlaying && UserDefaults::standard().boolean("QMSpaceBarRewinds"))
        _window.perform("fastRewind:");
}

void SoundKeys::playFromStart() {
    const bool wasPlaying = _window.soundDocument()->playback().isPlaying();
    _window.perform(wasPlaying ? "togglePause:" : "fastRewind:");
    _window.perform(wasPlaying ? "fastRewind:" : "togglePause:");
}

bool SoundKeys::changeSpeed(float step) {
    QMPlaybackController &playback = _window.soundDocument()->playback().controller();
    const float speed = playback.playerSpeed() + step;
    if (!playback.isPlaying() || speed > 1 || speed < -1)
        return false;
    playback.setPlayerSpeed(speed);
    return true;
}

void SoundKeys::selectNextTrack() {
    const auto &document = _window.soundDocument();
    const auto &tracks = document->tracks();
    if (!tracks.empty())
        document->setCurrentTrack(
            tracks[size_t(document->indexOf(document->currentTrack()) + 1) % tracks.size()]);
}

bool SoundKeys::preview(int key, bool shift) {
    const auto track = _window.soundDocument()->currentTrack();
    if (!track || (shift && key != Qt::Key_K))
        return false;
    std::shared_ptr<QMAudioSource> source;
    if (key == Qt::Key_K)
        source = selectionPreview(*track, !shift);
    else if (key == Qt::Key_E || key == Qt::Key_W)
        source = editPreview(*track, key == Qt::Key_E);
    else
        return false;
    if (const auto last = _preview.lock())
        last->stop(); // or both would be heard, the louder the longer the key is held
    const auto player = std::make_shared<QMSoundPlayer>(source);
    player->start();
    _preview = player;
    return true;
}

#pragma once

#include <memory>

class QKeyEvent;
class QMSoundPlayer;
class QMSoundWindowController;

/// Handles keys without modifiers in a sound window, if no other widget uses them.
class SoundKeys {
public:
    explicit SoundKeys(QMSoundWindowController &window) : _window(window) {}

    /// Returns false if the key has no meaning here, or can't be used now.
    bool press(const QKeyEvent &event);

    void space(bool fromCurrentTrack); ///< with Shift, only the current track is played

private:
    bool pressLetter(int key, bool shift);
    bool pressPlace(int key);
    void playFromStart();
    bool changeSpeed(float step);
    void selectNextTrack();
    bool preview(int key, bool shift);

    QMSoundWindowController &_window;
    std::weak_ptr<QMSoundPlayer> _preview; ///< the last one, which plays on by itself
};

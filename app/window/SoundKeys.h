#pragma once

class QKeyEvent;
class QMSoundWindowController;

/// What plain keys do in a sound window, wherever nothing else wants them.
class SoundKeys {
public:
    explicit SoundKeys(QMSoundWindowController &window) : _window(window) {}

    /// No: the key means nothing here, or not now.
    bool press(const QKeyEvent &event);

    void space(bool fromCurrentTrack); ///< with Shift it plays that alone

private:
    bool pressLetter(int key, bool shift);
    bool pressPlace(int key);
    void playFromStart();
    bool changeSpeed(float step);
    void selectNextTrack();
    bool preview(int key, bool shift);

    QMSoundWindowController &_window;
};

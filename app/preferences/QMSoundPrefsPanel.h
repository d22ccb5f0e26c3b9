#pragma once

#include "app/preferences/QMBasicPrefsPanel.h"

class QMSoundDeviceController;

/// The devices for playback and recording.
class QMSoundPrefsPanel : public QMBasicPrefsPanel {
public:
    QMSoundPrefsPanel();
    void didSelect() override;
    QSize sizeHint() const override { return {600, 390}; } // shows a few rows of each list

private:
    QMSoundDeviceController *const _output;
    QMSoundDeviceController *const _input;
};

#pragma once

class QWidget;

// The dialogs of equalizers and of the removal of noise, with a preview of a sound at 32 kHz.
QWidget *equalizer3();
QWidget *equalizer5();
QWidget *equalizer10();
QWidget *recordEqualizer();
QWidget *whiteNoise();
QWidget *multibandNoise();
QWidget *frequencyBand();
QWidget *denoisingSettings();

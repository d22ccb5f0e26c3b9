#pragma once

#include "framework/model/QMSoundData.h"

class QWidget;

QMSoundData speech(); ///< words of noise and a low voice, with pauses between them
QMSoundData music();  ///< chords that are struck and fade away

/// Speech, music and silence, from all of it down to single samples.
QWidget *waveforms();

/// The window of a sound with clips, gaps, an envelope, markers and a selection.
QWidget *soundWindow();

#pragma once

class QWidget;

/// Speech, music and silence, from all of it down to single samples.
QWidget *waveforms();

/// The window of a sound with two tracks, markers and a selection.
QWidget *soundWindow();

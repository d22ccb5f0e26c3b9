#pragma once

class QWidget;

/// Speech, music and silence, from all of it down to single samples.
QWidget *waveforms();

/// The window of a sound with clips, gaps, an envelope, markers and a selection.
QWidget *soundWindow();

#pragma once

class QWidget;

/// Speech, music and silence, from all of it down to single samples.
QWidget *waveforms();

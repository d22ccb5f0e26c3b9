#pragma once

class QWidget;

/// What stands around the waveforms of a sound window.
QWidget *scales();
/// Axes of the analysis windows.
QWidget *axes();
QWidget *navigator();

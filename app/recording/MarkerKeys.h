#pragma once

class QMSoundRecorder;
class QWidget;

/// Sets a marker where the recording is now.
void addMarkerNow(QMSoundRecorder &recorder);

/// Lets keys of a window set markers while something is recorded: Tab and Shift+M at once, M after a dialog
/// for name and colour; Shift+T and T do the same with the time of day as name.
void addMarkerKeys(QWidget *window, QMSoundRecorder &recorder);

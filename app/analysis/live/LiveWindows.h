#pragma once

#include "app/analysis/live/QMRealTimeController.h"

class QMOscilloscope : public QMRealTimeController {
public:
    QMOscilloscope();
};

class QMRealTimeSpectrum : public QMRealTimeController {
public:
    QMRealTimeSpectrum();
};

/// The window of the multiband analyser.
class QMRTA : public QMRealTimeController {
public:
    QMRTA();
};

/// The window with the level of an input over time.
class QMRTWaveformInstance : public QMRealTimeController {
public:
    QMRTWaveformInstance();
};

/// Registers the views for forms and the commands of the live windows. Call it once.
void loadLiveWindows();

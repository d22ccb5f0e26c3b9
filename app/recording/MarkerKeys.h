#pragma once

#include "framework/model/QMMarkerList.h"

class QMSoundRecorder;
class QWidget;

/// Those of the document that is recorded into.
struct KnownMarkers {
    QMMarkerList::Markers before = {}; ///< the recording
    QMMarkerList::Markers all = {};
};

/// Sets a marker where the recording is now. The first one goes on counting where those before the recording
/// stop; where there are none, it is number 1. Numbers that the document has already are left out.
void addMarkerNow(QMSoundRecorder &recorder, const KnownMarkers &known = {});

/// Lets keys of a window set markers while something is recorded: Tab and Shift+M at once, M after a dialog
/// for name and colour; Shift+T and T do the same with the time of day as name.
void addMarkerKeys(QWidget *window, QMSoundRecorder &recorder, const KnownMarkers &known = {});

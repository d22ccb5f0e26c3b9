#pragma once

#include "framework/model/QMMarkerList.h"

class QMSoundRecorder;
class QWidget;

/// The markers of the document into which the recording goes.
struct KnownMarkers {
    QMMarkerList::Markers before = {}; ///< those before the recording
    QMMarkerList::Markers all = {};
};

/// Adds a marker at the current end of the recording. Its number follows those of the markers before the
/// recording, or is 1 if there are none. Numbers that the document already has are skipped.
void addMarkerNow(QMSoundRecorder &recorder, const KnownMarkers &known = {});

/// Makes keys of a window add markers during a recording: Tab and Shift+M at once, and M after a dialog for
/// name and colour. Shift+T and T do the same, with the time of day as the name.
void addMarkerKeys(QWidget *window, QMSoundRecorder &recorder, const KnownMarkers &known = {});

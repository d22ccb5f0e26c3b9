#pragma once

#include "framework/dialogs/QMSettingsDialog.h"
#include "platform/base/Result.h"

class QMProcessing;
class QMSoundSelection;
class QMTrack;
struct QMTrackPiece;

/// Asks how to paste over existing sound: "duck" makes that sound quieter by "duckingAmount" decibels, and
/// fades over "duckingDuration" milliseconds at both ends.
class QMPasteOverController : public QMSettingsDialog {
public:
    QMPasteOverController() :
        QMSettingsDialog("PasteOver", "QMPasteOver",
                         {{"duck", false}, {"duckingAmount", -10.0}, {"duckingDuration", 100.0}}) {}
};

/// Mixes a piece with the sound of a track, from the start of the selection on and in the selected channels.
/// A clip that ends before the piece does becomes longer.
platform::Result<> pasteOverRange(QMTrack &track, const QMSoundSelection &selection,
                                  const QMTrackPiece &piece, const QVariantMap &settings, QMProcessing &task);

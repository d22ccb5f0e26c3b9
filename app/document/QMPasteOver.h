#pragma once

#include "framework/dialogs/QMSettingsDialog.h"
#include "platform/base/Result.h"

class QMProcessing;
class QMSoundSelection;
class QMTrack;
struct QMTrackPiece;

/// Asks how to paste over: "duck" makes what is there quieter, by "duckingAmount" decibels, and fades over
/// "duckingDuration" milliseconds at both ends.
class QMPasteOverController : public QMSettingsDialog {
public:
    QMPasteOverController() :
        QMSettingsDialog("PasteOver", "QMPasteOver",
                         {{"duck", false}, {"duckingAmount", -10.0}, {"duckingDuration", 100.0}}) {}
};

/// Mixes a piece with what a track has from the start of the range on, in its channels. Where the clip ends
/// before the piece does, it grows.
platform::Result<> pasteOverRange(QMTrack &track, const QMSoundSelection &selection,
                                  const QMTrackPiece &piece, const QVariantMap &settings, QMProcessing &task);

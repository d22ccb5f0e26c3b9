#include "app/generators/QMAddSilence.h"

#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"

#include <cmath>

static const QVariantMap defaults = {{"QMDuration", 1.0}};

QMAddSilence::QMAddSilence() : QMKeyedBatchAction("QMAddSilence", tr("Insert Silence"), defaults) {}

QString QMAddSilence::nameWithSettings(const QVariant &settings) const {
    const double seconds = settings.toMap()["QMDuration"].toDouble();
    return std::abs(seconds - 1) < 0.005 ? tr("Insert 1 second of silence")
                                         : tr("Insert %1 seconds of silence").arg(seconds);
}

QMSettingsDialog *QMAddSilence::makeController() const {
    return new QMSettingsDialog("AddSilence", {}, defaults);
}

platform::Result<> QMAddSilence::apply(QMTrack &track, const QMSoundSelection &selected,
                                       QMProcessing &task) const {
    const QMSoundQuality quality = track.sound()->quality();
    const int64_t frames = std::llround(settings().toMap()["QMDuration"].toDouble() * quality.rate());
    return track.replace({selected.start(), selected.start()},
                         QMTrackPiece{QMSoundData::silence(quality, frames)}, title(), &task);
}

#include "app/document/QMTrackActions.h"

#include "app/document/QMSoundQualityController.h"
#include "app/document/TrackEdits.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskSplitter.h"

using platform::Result;

Result<QMBatchSound> QMBounceAction::perform(QMBatchSound sound, QMProcessing &task) const {
    const auto mix = mixOfAll(sound.tracks, task);
    if (!mix)
        return mix.error();
    sound.tracks = {*mix};
    return sound;
}

Result<QMBatchSound> QMChannelsAction::perform(QMBatchSound sound, QMProcessing &task) const {
    QMTaskSplitter steps(task, int(sound.tracks.size()));
    for (auto &track : sound.tracks) {
        if (track->sound()->quality().channels() != _channels) {
            const auto converted = withChannels(track, _channels, steps);
            if (!converted)
                return converted.error();
            track = *converted;
        }
        steps.startNextTask();
    }
    return sound;
}

QMQualityAction::QMQualityAction() :
    QMStandardBatchAction("QMQualityAction", tr("Change Quality"), QMSoundQualityController::defaults()) {}

QString QMQualityAction::nameWithSettings(const QVariant &settings) const {
    const QVariantMap map = settings.toMap();
    return tr("Change Quality to %1 bit, %2 kHz")
        .arg(map["depth"].toInt())
        .arg(map["rate"].toDouble() / 1000);
}

QMSettingsDialog *QMQualityAction::makeController() const {
    auto *dialog = new QMSoundQualityController;
    dialog->hideRounding();
    return dialog;
}

Result<QMBatchSound> QMQualityAction::perform(QMBatchSound sound, QMProcessing &task) const {
    const QualityChange change(settings().toMap());
    const double growth = change.growth(sound.tracks.back()->sound()->quality().rate());
    const auto tracks = withQuality(sound.tracks, change, task);
    if (!tracks)
        return tracks.error();
    sound.tracks = *tracks;
    sound.metadata[key::BitDepth] = change.depth;
    if (sound.metadata.contains(key::Markers))
        setMarkers(sound.metadata, QMMarkerList::scaledMarkers(markersIn(sound.metadata), growth));
    return sound;
}

#include "app/batch/SelectionActions.h"

#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/model/MarkerCuts.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskSplitter.h"

using platform::Result;

/// Removes ranges of the timeline from the markers. The last range has to come first.
static void cutFromMarkers(QMBatchSound &sound, const std::vector<QMSoundSelection> &ranges) {
    if (!sound.metadata.contains(key::Markers))
        return;
    const auto markers = std::make_shared<QMMarkerList>(markersIn(sound.metadata));
    const auto leader = markerTrack(sound.tracks);
    for (const QMSoundSelection &range : ranges)
        cutMarkers(*markers, range, leader->offset() + leader->sound()->length());
    setMarkers(sound.metadata, markers->markers());
}

/// Returns the selection on the timeline, in the track that the markers follow.
static QMSoundSelection selectionOf(const QMBatchSound &sound) {
    const auto leader = markerTrack(sound.tracks);
    return leader->sound()->selection().within(leader->sound()->length()).shiftedBy(leader->offset());
}

Result<QMBatchSound> QMSelectAllAction::perform(QMBatchSound sound, QMProcessing &) const {
    for (const auto &track : sound.tracks)
        track->sound()->selectAll();
    return sound;
}

Result<QMBatchSound> QMCropAction::perform(QMBatchSound sound, QMProcessing &) const {
    const QMSoundSelection kept = selectionOf(sound);
    const auto leader = markerTrack(sound.tracks);
    const int64_t start = leader->offset(), end = start + leader->sound()->length();
    cutFromMarkers(sound, {{kept.end(), std::max(kept.end(), end)}, {start, kept.start()}});
    for (const auto &track : sound.tracks)
        track->crop();
    return sound;
}

Result<QMBatchSound> QMDeleteAction::perform(QMBatchSound sound, QMProcessing &task) const {
    cutFromMarkers(sound, {selectionOf(sound)});
    QMTaskSplitter steps(task, int(sound.tracks.size()));
    for (const auto &track : sound.tracks) {
        if (Result<> cleared = track->clear(track->sound()->selection(), &steps); !cleared)
            return cleared.error();
        steps.startNextTask();
    }
    return sound;
}

// Set Selection

void QMSetSelectionAction::set(float duration, int position) {
    _duration = duration;
    _position = position;
    const QString name =
        position == Start ? tr("Select %1 seconds from start") : tr("Select %1 seconds from end");
    setName(name.arg(double(duration)));
}

void QMSetSelectionAction::doSettings(QWidget *window, const std::function<void()> &changed) {
    auto *dialog = new QMSettingsDialog("Selection", {}, {});
    dialog->doSetSettings({{"duration", double(_duration)}, {"position", _position}});
    const auto self = std::static_pointer_cast<QMSetSelectionAction>(shared_from_this());
    dialog->runModalWithParent(window, [self, dialog, changed](QMGenericModalController::Answer answer) {
        if (answer != QMGenericModalController::OK)
            return;
        const QVariantMap settings = dialog->settings();
        self->set(settings["duration"].toFloat(), settings["position"].toInt());
        if (changed)
            changed();
    });
}

Result<QMBatchSound> QMSetSelectionAction::perform(QMBatchSound sound, QMProcessing &) const {
    for (const auto &track : sound.tracks) {
        const int64_t length = track->sound()->length();
        const double selected = double(_duration) * track->sound()->quality().rate();
        if (double(length) <= selected)
            track->sound()->selectAll();
        else if (_position == Start)
            track->sound()->setSelection({0, int64_t(selected)});
        else
            track->sound()->setSelection({int64_t(double(length) - selected), length});
    }
    return sound;
}

void QMSetSelectionAction::encode(platform::ArchiveEncoder &encoder) const {
    QMBatchAction::encode(encoder);
    encoder.setInteger("QMPos", _position);
    encoder.setFloat("QMDuration", _duration);
}

void QMSetSelectionAction::decode(const platform::ArchiveDecoder &decoder) {
    QMBatchAction::decode(decoder);
    _position = decoder.value("QMPos").toInt();
    _duration = decoder.value("QMDuration").toFloat();
}

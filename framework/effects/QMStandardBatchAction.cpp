#include "framework/effects/QMStandardBatchAction.h"

#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskSplitter.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <QScopeGuard>

using platform::Result;

bool QMStandardBatchAction::canChange(const QMTrack &track, const QMSoundSelection &selected) const {
    const int64_t length = track.sound()->length();
    const int channels = track.sound()->quality().channels();
    return length > 0 && channels >= _leastChannels && channels <= _mostChannels &&
           !(_needsStretch && selected.within(length).isEmpty());
}

Result<> QMStandardBatchAction::applyTo(QMTrack &track, const QMSoundSelection &selected,
                                        QMProcessing &task) const {
    if (!canChange(track, selected))
        return platform::errorWithText(
            QCoreApplication::translate("Effects", "“%1” can't be done with this sound.").arg(title()));
    return apply(track, selected, task);
}

/// Moves the markers of a sound with those of one track, while the returned object exists.
static auto markersFollow(QMBatchSound &sound, const std::shared_ptr<QMTrack> &leader) {
    if (leader)
        leader->setFollower([&sound](const QMTrackEdit &edit) {
            if (!sound.metadata.contains(key::Markers))
                return;
            const auto markers = std::make_shared<QMMarkerList>(markersIn(sound.metadata));
            edit.moveMarkers(*markers, sound.tracks.size() > 1);
            setMarkers(sound.metadata, markers->markers());
        });
    return qScopeGuard([leader] {
        if (leader)
            leader->setFollower({});
    });
}

/// Tracks without sound stay unchanged, unless all are empty.
Result<QMBatchSound> QMStandardBatchAction::perform(QMBatchSound sound, QMProcessing &task) const {
    const auto leader = markerTrack(sound.tracks);
    const bool isEmpty = !leader || leader->sound()->length() == 0;
    const auto following = markersFollow(sound, leader);
    QMTaskSplitter steps(task, int(sound.tracks.size()));
    for (const auto &track : sound.tracks) {
        const QMSoundSelection selected = track->sound()->selection();
        if ((track->sound()->length() > 0 || isEmpty) && !leaves(*track, selected))
            if (const Result<> done = applyTo(*track, selected, steps); !done)
                return done.error();
        steps.startNextTask();
    }
    return sound;
}

QString QMStandardBatchAction::taskName() const {
    return QCoreApplication::translate("Effects", "Apply effect '%1'").arg(title());
}

void QMStandardBatchAction::doSettings(QWidget *window, const std::function<void()> &changed) {
    QMSettingsDialog *dialog = makeController();
    if (!dialog)
        return;
    dialog->doSetSettings(shown());
    const auto self = std::static_pointer_cast<QMStandardBatchAction>(shared_from_this());
    dialog->runModalWithParent(window, [self, dialog, changed](QMGenericModalController::Answer answer) {
        if (answer != QMGenericModalController::OK)
            return;
        self->setShown(dialog->settings());
        if (changed)
            changed();
    });
}

QStringList QMStandardBatchAction::archivedClasses() const {
    QStringList classes = QMBatchAction::archivedClasses();
    classes.insert(1, "QMStandardBatchAction");
    return classes;
}

void QMStandardBatchAction::encode(platform::ArchiveEncoder &encoder) const {
    QMBatchAction::encode(encoder);
    if (_settings.isValid())
        encoder.setObject("QMSettings", _settings);
}

void QMStandardBatchAction::decode(const platform::ArchiveDecoder &decoder) {
    QMBatchAction::decode(decoder);
    _settings = decoder.value("QMSettings");
}

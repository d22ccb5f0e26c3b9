#include "app/window/CurrentTrackCommands.h"

#include "app/document/QMSoundDocument.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/SampleSearch.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskController.h"
#include "platform/events/Threads.h"

void selectInClip(const QMSoundDocument &document, QMTrack &track, const QMSoundSelection &wanted,
                  const QMSoundSelection &previous) {
    track.sound()->setSelection(document.length() == 0 ? QMSoundSelection()
                                                       : track.content().adjustSelection(wanted, previous));
}

void askToShiftTrack(QMSoundDocument &document) {
    const auto shift = [track = document.currentTrack()](QMSoundDocument &document,
                                                         const QVariantMap &settings) {
        const int64_t frames = settings["amount"].toLongLong();
        const int64_t distance = settings["direction"].toInt() == 1 ? -frames : frames;
        document.editAtOnce(track, QMSoundDocument::tr("Shift Track"),
                            [=, &document](const auto &, const QMSoundSelection &, QMProcessing &) {
                                platform::inMain([&] { document.shiftTrack(track, distance); });
                            });
    };
    document.ask(new QMSettingsDialog("ShiftTrack", "QMShiftTrack", {{"amount", 0}, {"direction", 0}}),
                 shift);
}

void findMaximumIn(const std::shared_ptr<QMSoundDocument> &document) {
    const auto track = document->currentTrack();
    const QMSoundSelection selection = track->sound()->selection();
    // Holds the document weakly, because it must not be deleted on a worker.
    const auto show = [weak = std::weak_ptr(document), track, selection,
                       state = document->state()](const std::optional<int64_t> &place) {
        const auto document = weak.lock();
        if (!document || document->state() != state || track->sound()->selection() != selection)
            return; // the place may have moved, or the user has selected something else
        if (!place)
            return QMErrorPresenter::showMessage(QMSoundDocument::tr("No clipped sample follows."), {},
                                                 document->window());
        track->sound()->setSelection({*place, *place});
        Q_EMIT document->selectionWanted();
    };
    platform::async([data = track->sound()->data(), selection, show] {
        const auto task = QMTaskController::taskWithName(selection.isEmpty()
                                                             ? QMSoundDocument::tr("Find Next Clipped Sample")
                                                             : QMSoundDocument::tr("Find Maximum"));
        const auto ended = qScopeGuard([&] { task->stopTask(); });
        const auto place = selection.isEmpty() ? findClipped(data, selection.start(), *task)
                                               : findMaximum(data, selection, *task);
        if (!task->cancelled())
            platform::inMainAsync([show, place] { show(place); });
    });
}

void extendToCrossings(QMSound &sound) {
    sound.setSelection(extendedToCrossings(sound.data(), sound.selection()));
}

#include "app/window/CurrentTrackCommands.h"

#include "app/display/SampleSearch.h"
#include "app/document/QMSoundDocument.h"
#include "framework/dialogs/QMEffectController.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/events/Threads.h"

#include <QApplication>

void askToShiftTrack(const std::shared_ptr<QMSoundDocument> &document) {
    auto *dialog = new QMEffectController("ShiftTrack", "QMShiftTrack", {{"amount", 0}, {"direction", 0}});
    const auto answered = [dialog, document,
                           track = document->currentTrack()](QMEffectController::Answer answer) {
        const int64_t frames = dialog->settings()["amount"].toLongLong();
        const bool earlier = dialog->settings()["direction"].toInt() == 1;
        const auto shift = [&document = *document, distance = earlier ? -frames : frames](const auto &track,
                                                                                          QMProcessing &) {
            platform::inMain([&] { document.shiftTrack(track, distance); });
        };
        if (answer == QMEffectController::OK)
            document->editAtOnce(track, QMSoundDocument::tr("Shift Track"), shift);
    };
    dialog->runModalWithParent(document->window(), answered);
}

void findMaximumIn(const std::shared_ptr<QMSoundDocument> &document) {
    const auto track = document->currentTrack();
    // Held weakly: a document must not end on a worker.
    const auto show = [weak = std::weak_ptr(document), track,
                       state = document->state()](const std::optional<int64_t> &place) {
        const auto document = weak.lock();
        if (!document || document->state() != state)
            return; // it may lie elsewhere by now
        if (!place)
            return QApplication::beep();
        track->sound()->setSelection({*place, *place});
        Q_EMIT document->selectionWanted();
    };
    platform::async([data = track->sound()->data(), selection = track->sound()->selection(), show] {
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

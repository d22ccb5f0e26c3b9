#include "app/document/UndoStep.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <QScopeGuard>

void editAsOneStep(const QMTrack &track, const QString &undoName, const platform::Job &edit) {
    platform::inMain([&] {
        const auto sound = track.sound();
        sound->startUndoSequence();
        // Also when storage runs out half way, so that what is done can be undone.
        const auto ended = qScopeGuard([&] { sound->stopUndoSequence(undoName); });
        edit();
    });
}

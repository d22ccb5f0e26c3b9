#include "app/document/UndoStep.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <QScopeGuard>

void editAsOneStep(const QMTrack &track, const QString &undoName, const platform::Job &edit) {
    platform::inMain([&] {
        const auto sound = track.sound();
        sound->startUndoSequence();
        // Also ends the step if the edit throws because storage is full, so that its changes can be undone.
        const auto ended = qScopeGuard([&] { sound->stopUndoSequence(undoName); });
        edit();
    });
}

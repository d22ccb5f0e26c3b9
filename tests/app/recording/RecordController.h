#pragma once

#include "app/recording/QMSoundRecordController.h"

/// Returns the controller that records into a document.
inline QMSoundRecordController &recordControllerOf(QMSoundDocument &document) {
    platform::CommandTarget *target = &document;
    while (!dynamic_cast<QMSoundRecordController *>(target))
        target = target->nextTarget();
    return dynamic_cast<QMSoundRecordController &>(*target);
}

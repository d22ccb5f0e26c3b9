#include "app/document/QMDocumentCommands.h"

#include "app/document/QMSoundDocument.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

bool QMDocumentCommands::validate(platform::CommandItem &) {
    const auto track = _document.currentTrack();
    return track && track->sound()->length() > 0;
}

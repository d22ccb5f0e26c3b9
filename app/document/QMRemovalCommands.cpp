#include "app/document/QMRemovalCommands.h"

#include "app/document/QMSoundDocument.h"
#include "app/document/UndoStep.h"
#include "framework/model/MarkerCuts.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <algorithm>

const platform::CommandTable &QMRemovalCommands::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("clear:", &QMRemovalCommands::clear)
                                  .add("deleteAll:", &QMRemovalCommands::deleteAll)
                                  .add("silence:", &QMRemovalCommands::silence)
                                  .add("crop:", &QMRemovalCommands::crop);
    return table;
}

bool QMRemovalCommands::validate(platform::CommandItem &) {
    const auto track = _document.currentTrack();
    return track && !track->sound()->selection().isEmpty();
}

void QMRemovalCommands::clear() {
    const auto edit = [](const auto &track, const QMSoundSelection &range, QMProcessing &task) {
        return track->clear(range, &task);
    };
    _document.editAtOnce(_document.currentTrack(), tr("Delete"), edit, true);
}

void QMRemovalCommands::silence() {
    const auto edit = [](const auto &track, const QMSoundSelection &range, QMProcessing &task) {
        return track->silence(range, &task);
    };
    _document.editAtOnce(_document.currentTrack(), tr("Generate Silence"), edit);
}

/// Deletes the same stretch of time from all tracks, so that they stay in step.
void QMRemovalCommands::deleteAll() {
    const auto current = _document.currentTrack();
    const auto edit = [=, this](const auto &, const QMSoundSelection &range, QMProcessing &) {
        editAsOneStep(*current, tr("Delete all tracks"), [&] {
            const QMSoundSelection timeline = range.shiftedBy(current->offset());
            const int64_t end = _document.length();
            for (const auto &track : _document.tracks())
                track->removeTime(timeline.shiftedBy(-track->offset()));
            cutMarkers(*_document.markers(), timeline, end);
        });
    };
    _document.editAtOnce(current, tr("Delete all tracks"), edit);
}

/// Removes everything outside the range from its clip, and leaves other clips alone.
static void cropClip(QMTrack &track, const QMSoundSelection &kept, const QMSoundSelection &clip) {
    const auto sound = track.sound();
    sound->setSelection({kept.end(), clip.end()});
    track.clear();
    sound->setSelection({clip.start(), kept.start()});
    track.clear();
    const int64_t place = sound->selection().start();
    sound->setSelection({place, place + kept.length(), kept.mask()});
}

void QMRemovalCommands::crop() {
    const auto edit = [](const auto &track, const QMSoundSelection &range, QMProcessing &) {
        const int64_t length = track->sound()->length();
        const QMSoundSelection kept = range.within(length), clip = track->extendSelection(kept, length);
        if (clip != kept)
            editAsOneStep(*track, tr("Crop"), [&] { cropClip(*track, kept, clip); });
    };
    _document.editAtOnce(_document.currentTrack(), tr("Crop"), edit, true);
}

#include "app/document/QMQualityCommands.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/document/QMSoundQualityController.h"
#include "app/document/TrackEdits.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

static void finish(QMSoundDocument &document, const QMTracks &tracks, const QualityChange &change,
                   int64_t playHead) {
    if (tracks == document.tracks())
        return document.setBits(change.depth);
    const double growth = change.growth(document.rate());
    const auto markers = QMMarkerList::scaledMarkers(document.markers()->markers(), growth);
    // The user may have selected something since the tracks were made.
    for (size_t i = 0; i < tracks.size(); i++)
        if (const auto &before = document.tracks()[i]; tracks[i] != before)
            selectAsIn(*before->sound(), *tracks[i]->sound(),
                       change.growth(before->sound()->quality().rate()));
    const int current = document.indexOf(document.currentTrack());
    document.setTracks(tracks, markers, change.depth);
    document.setCurrentTrack(tracks[size_t(current)]);
    document.playback().controller().setPlayerPos(scaledPosition(playHead, growth));
}

static platform::Result<> apply(QMSoundDocument &document, const QualityChange &change, int64_t playHead,
                                QMProcessing &task) {
    for (bool finished = false; !finished;) {
        const auto [state, tracks] =
            platform::inMain([&] { return std::pair(document.state(), document.tracks()); });
        const auto changed = withQuality(tracks, change, task);
        if (!changed)
            return changed.error();
        // Something that the user changed meanwhile, such as a volume, would be lost. So the tracks are
        // converted again.
        finished = platform::inMain([&] {
            const bool isSame = document.state() == state && document.tracks() == tracks;
            if (isSame)
                finish(document, *changed, change, playHead);
            return isSame;
        });
    }
    return {};
}

const platform::CommandTable &QMQualityCommands::commands() const {
    static const auto table =
        platform::CommandTable().add("characteristics:", &QMQualityCommands::characteristics);
    return table;
}

bool QMQualityCommands::validate(platform::CommandItem &) { return _document.currentTrack() != nullptr; }

void QMQualityCommands::characteristics() {
    const auto track = _document.currentTrack();
    const QMSoundQuality quality = track->sound()->quality();
    auto *dialog = new QMSoundQualityController;
    dialog->doSetSettings({{"rate", float(quality.rate())}, {"depth", _document.bits()}});
    dialog->setChannels(quality.channels());
    const auto change = [track, before = dialog->settings()](QMSoundDocument &document,
                                                             const QVariantMap &settings) {
        if (settings == before)
            return;
        const QualityChange change(settings);
        const int64_t playHead = document.playback().position();
        document.editInBackground(track, tr("Change Characteristics"),
                                  [=, &document](const auto &, const auto &, QMProcessing &task) {
                                      return apply(document, change, playHead, task);
                                  });
    };
    _document.ask(dialog, change);
}

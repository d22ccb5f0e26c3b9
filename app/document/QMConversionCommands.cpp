#include "app/document/QMConversionCommands.h"

#include "app/document/QMSoundDocument.h"
#include "app/document/TrackEdits.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

const platform::CommandTable &QMConversionCommands::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("convertToMono:", &QMConversionCommands::convertToMono)
                                  .add("convertToStereo:", &QMConversionCommands::convertToStereo)
                                  .add("splitTrack:", &QMConversionCommands::splitTrack);
    return table;
}

bool QMConversionCommands::validate(platform::CommandItem &item) {
    const auto track = _document.currentTrack();
    const int channels = track ? track->sound()->quality().channels() : 0;
    if (item.command == "splitTrack:")
        return channels >= 2;
    return channels == (item.command == "convertToMono:" ? 2 : 1);
}

void QMConversionCommands::convertTo(int channels, const QString &name) {
    const auto convert = [=, this](const auto &track, const auto &, QMProcessing &task) {
        return useInMain(withChannels(track, channels, task),
                         [&](const auto &converted) { _document.replaceTracks({track}, {converted}, name); });
    };
    _document.editInBackground(_document.currentTrack(), name, convert);
}

void QMConversionCommands::splitTrack() {
    const auto split = [this](const auto &track, const auto &, QMProcessing &task) {
        return useInMain(splitChannels(track, task), [&](const QMTracks &sides) {
            _document.replaceTracks({track}, sides, tr("Split Track"));
        });
    };
    _document.editInBackground(_document.currentTrack(), tr("Split Track"), split);
}

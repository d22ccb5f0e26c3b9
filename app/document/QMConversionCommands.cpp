#include "app/document/QMConversionCommands.h"

#include "app/document/QMSoundDocument.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskSplitter.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "framework/sources/QMEffectUnit.h"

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
    const auto convert = [=, this](const auto &track, const QMSoundSelection &, QMProcessing &task) {
        QMSoundQuality quality = track->sound()->quality();
        quality.setChannels(channels);
        const auto sound = track->sound()->convertToQuality(quality, &task);
        if (!sound)
            return QMErrorPresenter::presentError(sound.error());
        platform::inMain([&] {
            const auto converted = track->duplicateWithSound(*sound);
            converted->metadata()->setValue("type", QMTrack::locationFor(channels, track->type()));
            _document.replaceTracks({track}, {converted}, name);
        });
    };
    _document.editInBackground(_document.currentTrack(), name, convert);
}

/// One side of a track, where it was heard. Effects and panning were made for both sides together.
static std::shared_ptr<QMTrack> sideOf(const QMTrack &track, int side,
                                       const std::shared_ptr<QMSound> &sound) {
    const auto mono = track.duplicateWithSound(sound);
    const int left = track.type() == 0 ? 0 : 3; // at the back
    mono->metadata()->setValue("type", left + side);
    mono->setEffects({});
    mono->pannings()->replaceVolumesWith(
        QMVolumeList::flat(QMEnvelopeKind::panning(), sound->length())->volumes());
    return mono;
}

void QMConversionCommands::splitTrack() {
    const auto split = [this](const auto &track, const QMSoundSelection &, QMProcessing &task) {
        QMSoundQuality quality = track->sound()->quality();
        quality.setChannels(1);
        QMTaskSplitter steps(task, 2);
        std::vector<std::shared_ptr<QMSound>> sides;
        for (int side = 0; side < 2; side++) {
            const QMSoundSelection channel(0, track->sound()->length(), uint16_t(1 << side));
            const auto sound =
                QMSound::soundFromSource(QMSoundReader::readSound(track->sound(), channel), quality, &steps);
            if (!sound)
                return QMErrorPresenter::presentError(sound.error());
            sides.push_back(*sound);
            steps.startNextTask();
        }
        platform::inMain([&] {
            _document.replaceTracks({track}, {sideOf(*track, 0, sides[0]), sideOf(*track, 1, sides[1])},
                                    tr("Split Track"));
        });
    };
    _document.editInBackground(_document.currentTrack(), tr("Split Track"), split);
}

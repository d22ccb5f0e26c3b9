#include "framework/formats/TrackSource.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackVolumeReader.h"
#include "framework/sources/QMSourceCombiner.h"
#include "platform/audio/AudioBuffers.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <algorithm>

using platform::Result;

Result<std::shared_ptr<QMAudioSource>> sourceOfChannels(const std::vector<std::shared_ptr<QMTrack>> &tracks,
                                                        const std::vector<int> &order) {
    if (order.size() > size_t(platform::AudioBuffers::Most))
        return platform::errorWithText(
            QCoreApplication::translate("QMSoundFormatWriter", "A file cannot hold that many tracks."));
    // One track alone may be turned down to be heard, and keeps its level.
    const auto loudness = tracks.size() > 1 ? QMTrackVolumeReader::AsHeard : QMTrackVolumeReader::Envelopes;
    int64_t length = 0;
    for (const auto &track : tracks)
        length = std::max(length, track->offset() + track->sound()->length());
    QMSourceCombiner::Sources sources;
    for (const auto &track : tracks)
        sources.push_back(std::make_shared<QMTrackVolumeReader>(
            track, QMSoundSelection(0, length), track->sound()->quality().channels(), loudness));
    if (sources.size() == 1)
        return sources.front();
    return std::make_shared<QMSourceCombiner>(sources, order);
}

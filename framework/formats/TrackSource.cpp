/*
 * Builds one source from several tracks that may differ in rate, offset and length. Each track is
 * read from the start of the timeline to the common end, converted to the rate of the last track,
 * and then combined with the others in the given order.
 */
#include "framework/formats/TrackSource.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackVolumeReader.h"
#include "framework/sources/QMAudioConverter.h"
#include "framework/sources/QMSourceCombiner.h"
#include "platform/audio/AudioBuffers.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>

using platform::Result;
using platform::StreamDescription;

// Compares seconds instead of frames, because rates may differ: at 44100 Hz, an offset of 44100
// and a length of 88200 end at 3 seconds.
double secondsOf(const std::vector<std::shared_ptr<QMTrack>> &tracks) {
    double end = 0;
    for (const auto &track : tracks)
        end = std::max(end,
                       double(track->offset() + track->sound()->length()) / track->sound()->quality().rate());
    return end;
}

Result<std::shared_ptr<QMAudioSource>> sourceOfChannels(const std::vector<std::shared_ptr<QMTrack>> &tracks,
                                                        const std::vector<int> &order) {
    if (order.size() > size_t(platform::AudioBuffers::Most))
        return platform::errorWithText(
            QCoreApplication::translate("QMSoundFormatWriter", "A file cannot hold that many tracks."));
    // If there is only one track, its volume is for listening only, and isn't applied.
    const auto loudness = tracks.size() > 1 ? QMTrackVolumeReader::AsHeard : QMTrackVolumeReader::Envelopes;
    const double end = secondsOf(tracks);
    // There must be at least one track, as the last one determines the rate of the result.
    const double rate = tracks.back()->sound()->quality().rate();
    QMSourceCombiner::Sources sources;
    for (const auto &track : tracks) {
        const QMSoundQuality quality = track->sound()->quality();
        // The common end is converted to each track's own frames, so that all sources last equally
        // long: 3 seconds are 132300 frames at 44100 Hz and 144000 at 48000 Hz.
        const auto reader = std::make_shared<QMTrackVolumeReader>(
            track, QMSoundSelection(0, std::llround(end * quality.rate())), quality.channels(), loudness);
        sources.push_back(
            QMAudioConverter::convertedTo(StreamDescription::native(rate, quality.channels()), reader));
    }
    if (sources.size() == 1)
        return sources.front();
    return std::make_shared<QMSourceCombiner>(sources, order);
}

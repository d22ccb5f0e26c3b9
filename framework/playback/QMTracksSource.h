#pragma once

#include "framework/playback/QMPlayRange.h"
#include "framework/sources/QMAudioSource.h"

#include <vector>

class QMEffectChain;
class QMTrack;

/// Reads several tracks along the timeline, with their effects, but without volumes, panning and envelopes.
/// The samples are interleaved floats: the left and the right channel of the first track, then those of the
/// second, and so on.
class QMTracksSource : public QMAudioSource {
public:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    /// If goesOn is true, this source continues another one, and its effects first get the preceding sound.
    QMTracksSource(const Tracks &tracks, double rate, const QMPlayRange &range, bool goesOn);

    /// Returns how many frames to read before they are played: few if there are effects, so that changes of
    /// their settings are heard soon.
    int64_t ahead() const;
    /// Applies the present settings of the tracks' effects, while another thread may pull. Returns false if a
    /// track has other effects, which need a new source.
    bool followEffects(const Tracks &tracks);

    platform::StreamDescription format() const override { return _format; }
    void start() override;
    void stop() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;

private:
    struct Part {
        std::shared_ptr<QMEffectChain> effects; ///< null if the track has no effects
        std::shared_ptr<QMAudioSource> source;
    };
    Part partOf(const QMTrack &track, double rate, bool goesOn) const;

    const platform::StreamDescription _format;
    const QMPlayRange _range;
    std::vector<Part> _parts;
    const platform::AudioBlock _block; ///< a buffer for one track
    int64_t _position = 0;             ///< frames delivered so far
};

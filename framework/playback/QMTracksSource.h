#pragma once

#include "framework/playback/QMPlayRange.h"
#include "framework/sources/QMAudioSource.h"

#include <vector>

class QMEffectChain;
class QMTrack;

/// Reads tracks side by side along the timeline, frame for frame, through their effects, and without what
/// else makes them louder or quieter. Interleaved floats: the left and the right channel of the first track,
/// those of the second, and so on.
class QMTracksSource : public QMAudioSource {
public:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    /// One that goes on for another lets the effects hear what came before.
    QMTracksSource(const Tracks &tracks, double rate, const QMPlayRange &range, bool goesOn);

    /// Frames to read before they are played: few when there are effects, whose settings change meanwhile.
    int64_t ahead() const;
    /// Takes over the settings of their effects, while another thread pulls. No: a track has got others, and
    /// another source is needed.
    bool followEffects(const Tracks &tracks);

    platform::StreamDescription format() const override { return _format; }
    void start() override;
    void stop() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;

private:
    struct Part {
        std::shared_ptr<QMEffectChain> effects; ///< null: it has none
        std::shared_ptr<QMAudioSource> source;
    };
    Part partOf(const QMTrack &track, double rate, bool goesOn) const;

    const platform::StreamDescription _format;
    const QMPlayRange _range;
    std::vector<Part> _parts;
    const platform::AudioBlock _block; ///< of one track
    int64_t _position = 0;             ///< frames delivered
};

#pragma once

#include "framework/playback/QMPlayRange.h"
#include "framework/sources/QMAudioSource.h"

#include <vector>

class QMAudioConverter;
class QMTrack;

/// Reads tracks side by side along the timeline, frame for frame, without what makes them louder or quieter.
/// Interleaved floats: the left and the right channel of the first track, those of the second, and so on.
class QMTracksSource : public QMAudioSource {
public:
    QMTracksSource(const std::vector<std::shared_ptr<QMTrack>> &tracks, double rate,
                   const QMPlayRange &range);

    platform::StreamDescription format() const override { return _format; }
    void start() override;
    void stop() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;

private:
    struct Part {
        std::shared_ptr<QMAudioConverter> source;
        int64_t offset; ///< of the track, in its own frames
        double scale;   ///< of these for one of the timeline

        /// In the sound, for a position on the timeline.
        int64_t frameAt(int64_t position) const;
    };
    void jumpTo(int64_t position) override;

    const platform::StreamDescription _format;
    const QMPlayRange _range;
    std::vector<Part> _parts;
    const platform::AudioBlock _block; ///< of one track
    int64_t _position = 0;
};

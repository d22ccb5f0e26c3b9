#pragma once

#include "framework/playback/QMSpeakers.h"
#include "framework/sources/QMAudioSource.h"

#include <vector>

class QMTrack;

/// Several sources as one, faster than they are heard. Floats, a buffer a channel; as long as the longest.
class QMMixerSource : public QMAudioSource {
public:
    struct Input {
        std::shared_ptr<QMAudioSource> source; ///< of one channel or two, at the rate of the mix
        QMSpeakers speakers;
    };
    QMMixerSource(const platform::StreamDescription &format, const std::vector<Input> &inputs);
    /// Tracks as they are heard, from the beginning of the timeline to the end of the last: at the last one's
    /// rate, and in stereo unless all of them are mono and come from the same place.
    static std::shared_ptr<QMMixerSource> mixTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks);
    /// The same with one channel or two.
    static std::shared_ptr<QMMixerSource> mixTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks,
                                                    int channels);

    platform::StreamDescription format() const override { return _format; }
    bool handlesFormat(const platform::StreamDescription &format) const override { return format == _format; }
    platform::StreamDescription closestFormatTo(const platform::StreamDescription &) const override {
        return _format;
    }
    void start() override;
    void stop() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;
    int64_t approximateFrames() const override;
    double approximatePos() const override;
    int64_t currentPos() const override { return _position; }

private:
    struct Voice {
        Input input;
        platform::AudioBlock block;
        int64_t frames = 0; ///< in it
    };

    const platform::StreamDescription _format;
    std::vector<Voice> _voices;
    int64_t _position = 0;
};

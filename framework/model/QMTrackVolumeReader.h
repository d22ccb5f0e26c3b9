#pragma once

#include "framework/model/QMSoundSelection.h"
#include "framework/sources/QMAudioSource.h"

class QMEffectChain;
class QMTrack;

/// Delivers a track as it sounds: through its effects, and as loud as its envelopes say. Floats, a buffer a
/// channel.
///
/// Its range counts frames of the timeline, at the track's rate; where there is no sound it is silent.
class QMTrackVolumeReader : public QMAudioSource {
public:
    enum Loudness {
        Envelopes, ///< only what is part of the sound
        AsHeard    ///< with the track's volume, and silent when it is muted
    };
    /// One channel or two, whatever the sound has.
    QMTrackVolumeReader(const std::shared_ptr<const QMTrack> &track, const QMSoundSelection &range,
                        int channels, Loudness loudness);
    /// The whole track from its first frame on.
    explicit QMTrackVolumeReader(const std::shared_ptr<const QMTrack> &track);

    platform::StreamDescription format() const override { return _format; }
    bool handlesFormat(const platform::StreamDescription &format) const override { return format == _format; }
    void start() override;
    void stop() override { _input->stop(); }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override { return _input->error(); }
    int64_t approximateFrames() const override { return _range.length(); }
    double approximatePos() const override { return _input->approximatePos(); }
    int64_t currentPos() const override { return _position; }

private:
    std::pair<float, float> gainsAt(int64_t frame) const;
    void applyGains(const platform::AudioBuffers &buffers, int64_t frames) const;

    const std::shared_ptr<const QMTrack> _track;
    const QMSoundSelection _range;
    const Loudness _loudness;
    const platform::StreamDescription _format;
    const std::shared_ptr<QMEffectChain> _effects; ///< null: it has none
    const std::shared_ptr<QMAudioSource> _input;
    float _volume = 1;
    int64_t _position;
};

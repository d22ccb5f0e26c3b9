#pragma once

#include "app/burning/DiscLayout.h"
#include "framework/sources/QMAudioSource.h"

/// Delivers the tracks of a disc without gaps, each padded with silence to whole sectors. They are parts of a
/// source of interleaved frames at 44100 Hz.
class DiscSource : public QMAudioSource {
public:
    DiscSource(const std::vector<DiscTrack> &tracks, const std::shared_ptr<QMAudioSource> &input);

    platform::StreamDescription format() const override { return _input->format(); }
    void start() override;
    void stop() override { _input->stop(); }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override { return _input->error(); }
    int64_t approximateFrames() const override;

private:
    void skipTo(int64_t position);

    const std::vector<DiscTrack> _tracks;
    const std::shared_ptr<QMAudioSource> _input;
    size_t _track = 0;
    int64_t _done = 0;     ///< the frames of the track that have been delivered
    int64_t _position = 0; ///< the next frame of the input
};

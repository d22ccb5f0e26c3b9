#pragma once

#include "app/burning/DiscLayout.h"
#include "framework/sources/QMAudioSource.h"

/// The tracks of a disc one behind the other, each filled up to whole sectors with silence. They are cut from
/// a source of interleaved frames at the rate of discs.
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
    int64_t _done = 0;     ///< frames of the track
    int64_t _position = 0; ///< of the input
};

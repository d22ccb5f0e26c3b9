#pragma once

#include "framework/sources/QMFloatTransformer.h"

/// Delivers a short piece of sound. A part of it is interpolated from the sound around, in some of the
/// channels.
class QMRepairSource : public QMFloatTransformer {
public:
    /// Repairs this many frames, which follow the first margin (see setMargins).
    explicit QMRepairSource(int64_t frames, uint16_t channels) : _frames(frames), _channels(channels) {}

    int64_t context(double rate) const override;
    void setMargins(int64_t before, int64_t after) override;
    void start() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    const int64_t _frames;
    const uint16_t _channels;
    int64_t _before = 0;
    int64_t _after = 0;
    platform::AudioBlock _sound; ///< after the repair
    int64_t _given = 0;
    bool _isTooShort = false;
};

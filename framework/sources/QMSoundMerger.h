#pragma once

#include "framework/sources/QMAudioSource.h"

#include <array>

/// Two sources as the left and the right channel. Where one is shorter, it is silent while the other goes on.
class QMSoundMerger : public QMAudioSource {
public:
    QMSoundMerger(const std::shared_ptr<QMAudioSource> &left, const std::shared_ptr<QMAudioSource> &right) :
        _sides{left, right} {}

    /// Floats at the rate of the left source, a buffer a channel.
    platform::StreamDescription format() const override;
    bool handlesFormat(const platform::StreamDescription &wanted) const override {
        return wanted == format();
    }
    platform::StreamDescription closestFormatTo(const platform::StreamDescription &) const override {
        return format();
    }
    void start() override;
    void stop() override;
    bool isRunning() const override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;
    int64_t approximateFrames() const override { return longer().approximateFrames(); }
    double approximatePos() const override { return longer().approximatePos(); }

private:
    const QMAudioSource &longer() const;

    std::array<std::shared_ptr<QMAudioSource>, 2> _sides;
};

#pragma once

#include "framework/sources/QMAudioSource.h"

#include <vector>

/// Combines the channels of several sources side by side. A source that ends early is silent until the
/// longest one ends, but one that fails ends all. All run at the rate of the first.
class QMSourceCombiner : public QMAudioSource {
public:
    using Sources = std::vector<std::shared_ptr<QMAudioSource>>;

    /// Order contains the channel for each output position, counted through all sources. If it is empty, the
    /// channels keep their order.
    explicit QMSourceCombiner(const Sources &sources, const std::vector<int> &order = {});

    platform::StreamDescription format() const override { return _format; }
    bool handlesFormat(const platform::StreamDescription &format) const override { return format == _format; }
    platform::StreamDescription closestFormatTo(const platform::StreamDescription &) const override {
        return _format;
    }
    void start() override;
    void stop() override;
    bool isRunning() const override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;
    int64_t approximateFrames() const override;
    double approximatePos() const override;

private:
    const QMAudioSource *longest() const; ///< returns null if there are no sources

    Sources _sources;         ///< each delivers floats, with a buffer for each channel
    std::vector<int> _places; ///< the output position of each channel
    platform::StreamDescription _format;
};

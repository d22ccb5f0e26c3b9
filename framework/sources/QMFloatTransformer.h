#pragma once

#include "framework/sources/QMAudioTransformer.h"
#include "framework/sources/QMBypassing.h"

#include <atomic>

/// The base of effects that work on floats, with a buffer for each channel. They get them whatever their
/// source delivers, at its rate and with its channels.
///
/// An effect with a number of channels of its own overrides closestFormatTo(), and gets those. What it makes
/// is mixed for a track that has others.
class QMFloatTransformer : public QMAudioTransformer, public QMBypassing {
public:
    QMFloatTransformer() = default;

    void setSource(const std::shared_ptr<QMAudioSource> &source) override {
        QMAudioTransformer::setSource(source);
        setFormat(closestFormatTo(format()));
    }
    platform::StreamDescription closestFormatTo(const platform::StreamDescription &format) const override {
        return format.isEmpty() ? format
                                : platform::StreamDescription::native(format.rate, int(format.channels));
    }
    bool handlesFormat(const platform::StreamDescription &format) const override {
        return !format.isEmpty() && format == closestFormatTo(format);
    }
    bool setFormat(const platform::StreamDescription &format) override {
        return handlesFormat(format) && QMAudioTransformer::setFormat(format);
    }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;

    bool bypass() const override { return _bypass; }
    void setBypass(bool bypass) override { _bypass = bypass; }

protected:
    /// With the same settings, for another().
    QMFloatTransformer(const QMFloatTransformer &other) :
        QMAudioTransformer(other), QMBypassing(other), _bypass(other.bypass()) {}

    /// Has the effect change some frames, or only hear them while it is bypassed: so its fades and echoes are
    /// where they belong when it is heard again. For those that override retrieveData().
    void transform(const platform::AudioBuffers &buffers, int64_t &frames);

private:
    std::atomic<bool> _bypass = false;
};

#pragma once

#include "framework/sources/QMAudioTransformer.h"
#include "framework/sources/QMBypassing.h"

#include <atomic>

/// The base of effects that process floats, with a buffer for each channel. The samples are converted if
/// necessary, and keep the rate and the number of channels of the source.
///
/// An effect that needs a certain number of channels overrides closestFormatTo(). Its output is mixed for
/// tracks with another number.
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
    /// Copies the settings, for another().
    QMFloatTransformer(const QMFloatTransformer &other) :
        QMAudioTransformer(other), QMBypassing(other), _bypass(other.bypass()) {}

    /// Calls transformData() for some frames. While the effect is bypassed, it still processes them, but
    /// their original sound is delivered, so that fades and echoes are in the right place when it is turned
    /// on again. For classes that override retrieveData().
    void transform(const platform::AudioBuffers &buffers, int64_t &frames);

private:
    std::atomic<bool> _bypass = false;
};

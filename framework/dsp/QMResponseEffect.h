#pragma once

#include "framework/dsp/QMBlockTransformer.h"
#include "framework/dsp/QMFFT.h"
#include "framework/sources/QMLiveEffect.h"

#include <functional>

/// How strongly each frequency comes out of a filter, at a rate of the sound. Copies share the table.
class QMResponse {
public:
    /// The gain is 1 for frequencies that stay as they are. It is asked for those above 0 Hz, up to half the
    /// rate.
    using Gain = std::function<double(double frequency)>;
    QMResponse(const Gain &gain, double rate);

    /// What is added to each bin of a block of QMResponseEffect, as a part of it.
    const std::vector<float> &changes() const { return *_changes; }

    /// Returns whether every frequency comes out as it came in.
    bool isFlat() const;

    bool operator==(const QMResponse &) const = default;

private:
    std::shared_ptr<const std::vector<float>> _changes;
};

/// A filter with any response. It delays nothing and moves no phase. What the response leaves alone comes out
/// exactly as it came in.
class QMResponseEffect : public QMLiveEffect<QMResponse, QMBlockTransformer> {
public:
    /// Small steps are for previews: a new response is heard at once. Large ones are quicker.
    enum Steps { Small = 4096, Large = 32768 };
    QMResponseEffect(const QString &name, const QMResponse &response, Steps steps);

    std::shared_ptr<QMEffectSource> another() const override;
    void start() override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    void transformChannel(float *samples, bool fades);
    const std::vector<float> &filtered(const QMResponse &response);

    const Steps _steps;
    QMResponse _heard; ///< in the last block
    std::unique_ptr<QMFFT> _transform;
    std::vector<std::complex<float>> _spectrum, _product;
    std::vector<float> _samples;
};

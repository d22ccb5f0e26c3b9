#pragma once

#include "framework/dsp/QMBlockTransformer.h"
#include "framework/dsp/QMFFT.h"
#include "framework/sources/QMLiveEffect.h"

#include <functional>

/// The gain of a filter for each frequency, at a sample rate. Copies share the table.
class QMResponse {
public:
    /// Returns the gain for a frequency above 0 Hz and up to half the rate; 1 means no change.
    using Gain = std::function<double(double frequency)>;
    QMResponse(const Gain &gain, double rate);

    /// Returns for each bin of a block of QMResponseEffect the gain minus 1.
    const std::vector<float> &changes() const { return *_changes; }

    /// Returns true if the gain is 1 for all frequencies.
    bool isFlat() const;

    bool operator==(const QMResponse &) const = default;

private:
    std::shared_ptr<const std::vector<float>> _changes;
};

/// A filter with any response. It causes no delay and changes no phases. If the response changes nothing, the
/// sound comes out exactly as it went in.
class QMResponseEffect : public QMLiveEffect<QMResponse, QMBlockTransformer> {
public:
    /// Small steps are for previews, because a new response is heard at once. Large ones are faster.
    enum Steps { Small = 4096, Large = 32768 };
    QMResponseEffect(const QString &name, const QMResponse &response, Steps steps);

    std::shared_ptr<QMEffectSource> another() const override;
    void start() override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    void transformChannel(float *samples, bool fades);
    const std::vector<float> &filtered(const QMResponse &response);

    const Steps _steps;
    QMResponse _heard; ///< the response of the last block
    std::unique_ptr<QMFFT> _transform;
    std::vector<std::complex<float>> _spectrum, _product;
    std::vector<float> _samples;
};

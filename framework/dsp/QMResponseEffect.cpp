#include "framework/dsp/QMResponseEffect.h"

#include "framework/dsp/WindowFunction.h"

#include <algorithm>
#include <bit>
#include <cmath>

// The size of a block; the response is half as long.
static constexpr int Size = 2 * QMResponseEffect::Large;

static int logSize(int size) { return std::bit_width(unsigned(size)) - 1; }

/// Returns the impulse response, which fades out at both ends, so that steep curves don't ring for ever.
static std::vector<float> soundOf(const QMResponse::Gain &gain, double rate, int size) {
    QMFFT transform(logSize(size));
    std::vector<std::complex<float>> bins(size_t(transform.bins()));
    for (size_t i = 0; i < bins.size(); i++)
        bins[i] = float(gain((i == 0 ? 0.5 : double(i)) * rate / size) - 1);
    std::vector<float> sound(size_t(size), 0.0F);
    transform.ifft(bins.data(), sound.data());
    const std::vector<float> window = blockWindow(WindowFunction::Hann, size);
    for (size_t i = 0, half = sound.size() / 2; i < sound.size(); i++)
        sound[i] *= window[(i + half) % sound.size()]; // the middle of the window is at the first sample
    return sound;
}

QMResponse::QMResponse(const Gain &gain, double rate) {
    const int size = QMResponseEffect::sizeAt(rate, Size);
    std::vector<float> sound = soundOf(gain, rate, size / 2);
    sound.insert(sound.begin() + size / 4, size_t(size / 2), 0.0F);
    QMFFT transform(logSize(size));
    std::vector<std::complex<float>> bins(size_t(transform.bins()));
    transform.fft(sound.data(), bins.data());
    std::vector<float> changes(bins.size());
    std::ranges::transform(bins, changes.begin(), [](std::complex<float> bin) { return bin.real(); });
    _changes = std::make_shared<const std::vector<float>>(std::move(changes));
}

bool QMResponse::isFlat() const {
    return std::ranges::all_of(*_changes, [](float change) { return change == 0; });
}

QMResponseEffect::QMResponseEffect(const QString &name, const QMResponse &response, Steps steps) :
    QMLiveEffect(response, Size, steps), _steps(steps), _heard(response) {
    setEffectName(name);
}

std::shared_ptr<QMEffectSource> QMResponseEffect::another() const {
    return std::make_shared<QMResponseEffect>(effectName(), settings(), _steps);
}

void QMResponseEffect::start() {
    QMLiveEffect::start();
    _heard = settings();
    _transform = std::make_unique<QMFFT>(logSize(blockSize()));
    _spectrum.resize(size_t(_transform->bins()));
    _product.resize(_spectrum.size());
    _samples.resize(size_t(blockSize()));
}

void QMResponseEffect::transformData(const platform::AudioBuffers &buffers, int64_t &) {
    if (settings().changes().size() != _spectrum.size())
        return; // this response is for another rate
    const bool fades = settings() != _heard;
    for (int i = 0; i < buffers.count(); i++)
        transformChannel(buffers.samples<float>(i), fades);
    _heard = settings();
}

/// Filters a block, and fades from the previous response to a new one if fades is true.
void QMResponseEffect::transformChannel(float *samples, bool fades) {
    // Samples that aren't a number count as 0, because they would spread over the whole block.
    std::transform(samples, samples + blockSize(), _samples.begin(),
                   [](float sample) { return std::isfinite(sample) ? sample : 0; });
    _transform->fft(_samples.data(), _spectrum.data());
    const int first = blockSize() / 4, count = step();
    std::vector<float> before;
    if (fades) {
        const auto begin = filtered(_heard).begin() + first;
        before.assign(begin, begin + count);
    }
    const float *now = &filtered(settings())[size_t(first)];
    samples += first;
    for (int i = 0; i < count; i++)
        samples[i] +=
            fades ? before[size_t(i)] + float(i) / float(count) * (now[i] - before[size_t(i)]) : now[i];
}

/// Returns the changes that a response makes to the current block.
const std::vector<float> &QMResponseEffect::filtered(const QMResponse &response) {
    std::ranges::transform(_spectrum, response.changes(), _product.begin(),
                           [](std::complex<float> bin, float change) { return bin * change; });
    _transform->ifft(_product.data(), _samples.data());
    return _samples;
}

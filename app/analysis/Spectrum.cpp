#include "app/analysis/Spectrum.h"

#include "app/analysis/InParallel.h"
#include "app/analysis/SampleReader.h"
#include "framework/dsp/BlockSpectrum.h"
#include "framework/dsp/WindowResponse.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <mutex>

/// A tone has half of its amplitude in a bin, but all of it in the first and the last bin.
double Spectrum::amplitude(int64_t bin) const {
    const bool isEnd = bin == 0 || bin + 1 == int64_t(bins.size());
    return double(std::abs(bins[size_t(bin)])) / windowMean(window) / (isEnd ? 2 : 1);
}

bool Spectrum::isPeak(int64_t bin) const {
    if (bin < 2 || bin > int64_t(bins.size()) - 3)
        return false;
    const auto power = [&](int64_t i) { return double(std::norm(bins[size_t(i)])); };
    for (int64_t i = bin - 2; i <= bin + 2; ++i)
        if (power(i) > 1.0001 * power(bin))
            return false;
    return power(bin) > 0;
}

Tone Spectrum::toneAt(int64_t bin, int64_t reach, bool snaps) const {
    bin = std::clamp<int64_t>(bin, 0, int64_t(bins.size()) - 1);
    std::optional<int64_t> peak;
    for (int64_t i = bin - reach; snaps && i <= bin + reach; ++i)
        if (isPeak(i) && (!peak || std::norm(bins[size_t(i)]) > std::norm(bins[size_t(*peak)])))
            peak = i;
    if (!peak)
        return {double(bin) * binWidth(), amplitude(bin)};
    std::array<double, 5> magnitudes;
    for (size_t i = 0; i < 5; ++i)
        magnitudes[i] = double(std::abs(bins[size_t(*peak) + i - 2]));
    const FittedTone tone = fitTone(magnitudes, window);
    return {(double(*peak) + tone.offset) * binWidth(), tone.amplitude};
}

/// The first line has the constant level as its real part, and that at half the sample rate as its imaginary
/// part.
QByteArray Spectrum::text() const {
    QByteArray text = "frequency\treal\timag\tdB\n";
    const auto number = [](double value, int digits) { return QByteArray::number(value, 'f', digits); };
    for (size_t i = 0; i + 1 < bins.size(); ++i) {
        std::complex<float> bin = bins[i];
        if (i == 0)
            bin = isMean ? std::hypot(bin.real(), bins.back().real())
                         : std::complex(bin.real(), bins.back().real());
        text += number(double(i) * binWidth(), 6) + '\t' + number(double(bin.real()), 10) + '\t' +
                number(double(bin.imag()), 10) + '\t' + number(10 * std::log10(double(std::norm(bin))), 6) +
                '\n';
    }
    return text;
}

namespace {

/// The positions of blocks in a sound.
struct Blocks {
    int64_t start;
    int64_t count = 1;
    int64_t step = 0;
};

Blocks blocksIn(QMSoundSelection range, int64_t length, const SpectrumChoice &choice) {
    const int64_t size = choice.size, last = length - size;
    if (choice.location == SpectrumChoice::Start)
        return {std::min(range.start(), last)};
    if (choice.location == SpectrumChoice::End)
        return {std::clamp<int64_t>(range.end() - size, 0, last)};
    if (range.isEmpty())
        range = {0, length};
    const int64_t step = size * 9 / 10;
    if (range.length() < size) // centres the sound in the block, because window functions remove the ends
        return {std::clamp<int64_t>(range.center() - size / 2, 0, last)};
    return {std::min(range.start(), last), 1 + std::max<int64_t>(range.length() - size, 0) / step, step};
}

} // namespace

std::optional<Spectrum> spectrumOf(const QMSoundData &data, const QMSoundSelection &selection,
                                   const SpectrumChoice &choice, QMProcessing &task) {
    constexpr int64_t Part = 1 << 22; // samples
    const int logSize = std::countr_zero(uint64_t(choice.size));
    const Blocks blocks = blocksIn(selection.within(data.length()), data.length(), choice);
    const int64_t perPart = std::max<int64_t>(1, Part / choice.size);

    Spectrum spectrum = {
        .bins = {}, .rate = data.quality().rate(), .window = choice.window, .isMean = blocks.count > 1};
    std::vector<double> powers(size_t(choice.size / 2 + 1));
    std::mutex mutex; // guards `spectrum` and `powers`
    const auto work = [&](int part) {
        SampleReader reader(data, selection.mask());
        BlockSpectrum transform(logSize, choice.window);
        std::vector<double> sums(powers.size());
        const int64_t first = part * perPart, end = std::min(first + perPart, blocks.count);
        for (int64_t block = first; block < end; ++block) {
            const int64_t start = blocks.start + block * blocks.step;
            const auto &bins = transform.of(reader.mixed(start, choice.size, choice.size));
            for (size_t i = 0; i < sums.size(); ++i)
                sums[i] += double(std::norm(bins[i]));
            if (blocks.count == 1)
                spectrum.bins = bins;
        }
        const std::lock_guard lock(mutex);
        std::transform(sums.begin(), sums.end(), powers.begin(), powers.begin(), std::plus());
    };
    if (!inParallel(int((blocks.count + perPart - 1) / perPart), task, work))
        return {};
    if (spectrum.isMean)
        for (const double power : powers)
            spectrum.bins.emplace_back(float(std::sqrt(power / double(blocks.count))));
    return spectrum;
}

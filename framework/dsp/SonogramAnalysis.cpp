#include "framework/dsp/SonogramAnalysis.h"

#include "framework/dsp/WindowResponse.h"

#include <algorithm>
#include <bit>
#include <cmath>

/// The whole block is transformed, and the higher bins are ignored. If samples were left out instead, high
/// tones would appear as low ones.
SonogramBands::SonogramBands(const SonogramAnalysis &analysis) :
    _bands(bandsOf(analysis)),
    _spectrum(std::countr_zero(uint64_t(analysis.frames())), analysis.window),
    _scale(float(std::pow(windowMean(analysis.window), -2))),
    _powers(size_t(1) << (analysis.logSize - 1)),
    _levels(_powers.size()) {}

std::vector<SonogramBands::Band> SonogramBands::bandsOf(const SonogramAnalysis &analysis) {
    const double bins = std::exp2(analysis.logSize - 1);
    const auto edge = [&](int rowsFromTop) {
        return analysis.rowsPerTone > 0 ? bins * std::exp2(-rowsFromTop / (12 * analysis.rowsPerTone))
                                        : bins * (analysis.rows - rowsFromTop) / analysis.rows;
    };
    std::vector<Band> bands;
    for (int row = 0; row < analysis.rows; ++row)
        bands.push_back({edge(row + 1), edge(row)});
    return bands;
}

static float decibels(float power) { return 10 * std::log10(std::max(1e-30f, power)); }

/// Returns the mean of the bins that a band covers, or a value between two bins.
float SonogramBands::levelOf(const Band &band) const {
    const auto [low, high] = band;
    const size_t first = size_t(low), bins = _powers.size();
    if (high - low <= 1) {
        const auto part = float(low - double(first));
        return first + 1 < bins ? _levels[first + 1] * part + _levels[first] * (1 - part) : _levels.back();
    }
    const size_t from = first + 1, to = size_t(high);
    double sum = double(_powers[first]) * (double(from) - low);
    for (size_t bin = from; bin < to; ++bin)
        sum += double(_powers[bin]);
    if (to < bins)
        sum += double(_powers[to]) * (high - double(to));
    return decibels(float(sum / (high - low)));
}

void SonogramBands::add(const float *samples) {
    const auto &bins = _spectrum.of(samples);
    for (size_t bin = 0; bin < _powers.size(); ++bin)
        _powers[bin] = std::max(_powers[bin], std::norm(bins[bin]) * _scale);
}

std::vector<float> SonogramBands::takeColumn() {
    std::ranges::transform(_powers, _levels.begin(), decibels);
    std::vector<float> column;
    for (const Band &band : _bands)
        column.push_back(levelOf(band));
    std::ranges::fill(_powers, 0.0f);
    return column;
}

#include "app/equalizers/CEquPreset.h"

#include <algorithm>
#include <cmath>
#include <numbers>

double QMBands::frequency(int band) const { return minf * std::pow(fact, band); }

QVariantMap QMBands::flat() const {
    QVariantMap flat;
    for (int i = 0; i < count; i++)
        flat[key(i)] = 0.0;
    return flat;
}

const std::vector<QMBands> &QMBands::all() {
    static const std::vector<QMBands> all = {{3, 120, 10}, {5, 64, 4}, {10, 40, 2}};
    return all;
}

const QMBands *QMBands::withCount(int count) {
    const auto found = std::ranges::find(all(), count, &QMBands::count);
    return found == all().end() ? nullptr : &*found;
}

CEquPreset::CEquPreset(const QMBands &bands, const QVariantMap &settings) : CEquPreset(bands) {
    SetGain(settings["preamp"].toDouble());
    for (int i = 0; i < bands.count; i++)
        SetValue(i, settings[QMBands::key(i)].toDouble());
}

void CEquPreset::SetValue(int band, double decibels) {
    if (band >= 0 && band < _bands.count)
        _levels[size_t(band)] = decibels;
}

double CEquPreset::GetFactorDB(double frequency) const {
    const double place =
        std::clamp(std::log(frequency / _bands.minf) / std::log(_bands.fact), 0.0, double(_bands.count - 1));
    const auto band = std::min(size_t(place), _levels.size() - 2);
    const double share = (1 - std::cos((place - double(band)) * std::numbers::pi)) / 2;
    return _levels[band] + share * (_levels[band + 1] - _levels[band]);
}

QMResponse CEquPreset::CreateFilter(double rate) const {
    const auto gain = [this](double frequency) {
        return std::pow(10, (GetFactorDB(frequency) + _gain) / 20);
    };
    return {gain, rate};
}

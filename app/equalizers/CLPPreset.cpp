#include "app/equalizers/CLPPreset.h"

#include "app/equalizers/PhonoCurves.h"

#include <algorithm>

/// Avoids 0, which stored settings may contain, and for which there is no curve.
static double positive(double frequency) { return std::max(frequency, 0.01); }

CLPPreset::CLPPreset(double lobass, double bass, double high) :
    _lobass(positive(lobass)), _bass(positive(bass)), _high(positive(high)) {}

CLPPreset::CLPPreset(const QVariantMap &settings) :
    CLPPreset(settings["lobass"].toDouble(), settings["bass"].toDouble(), settings["high"].toDouble()) {
    SetRIAA(settings["riaa"].toBool());
}

double CLPPreset::shape(double frequency) const {
    const double played = phonoCurve(frequency, _lobass, _bass, _high);
    return _riaa ? played / RIAA(frequency) : played;
}

double CLPPreset::Curve(double frequency) const { return shape(frequency) / shape(1000); }

QMResponse CLPPreset::CreateFilter(double rate) const {
    return {[this](double frequency) { return Curve(frequency); }, rate};
}

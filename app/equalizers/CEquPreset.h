#pragma once

#include "framework/dsp/QMResponseEffect.h"
#include "framework/effects/CPreset.h"

#include <QVariantMap>

/// The bands of an equalizer. The frequencies of neighbouring bands have a constant ratio.
struct QMBands {
    int count;
    double minf; ///< the frequency of the first band, in hertz
    double fact;

    double frequency(int band) const;
    /// Returns settings with the value 0 for each band, under the keys "band0" and so on.
    QVariantMap flat() const;
    static QString key(int band) { return "band" + QString::number(band); }

    /// Returns all sets of bands. Recorded actions store their indices.
    static const std::vector<QMBands> &all();
    /// Returns the set with this number of bands, or null.
    static const QMBands *withCount(int count);
};

/// The curve of an equalizer, which changes smoothly between the levels of its bands.
class CEquPreset : public CPreset {
public:
    explicit CEquPreset(const QMBands &bands) : _bands(bands), _levels(size_t(bands.count)) {}
    /// Reads the levels under the keys of the bands, and the gain under "preamp".
    CEquPreset(const QMBands &bands, const QVariantMap &settings);

    void SetGain(double decibels) { _gain = decibels; } ///< applies to all frequencies
    void SetValue(int band, double decibels);

    double GetFactorDB(double frequency) const; ///< without the gain
    QMResponse CreateFilter(double rate) const;

private:
    const QMBands _bands;
    double _gain = 0;
    std::vector<double> _levels;
};

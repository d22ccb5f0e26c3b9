#pragma once

#include "framework/dsp/QMResponseEffect.h"
#include "framework/effects/CPreset.h"

#include <QVariantMap>

/// Where the bands of an equalizer lie: each in the middle of its frequencies, so many times as high as the
/// one before.
struct QMBands {
    int count;
    double minf; ///< of the first, in hertz
    double fact;

    double frequency(int band) const;
    /// 0, 0, 0 ... for as many bands under the keys "band0" and so on.
    QVariantMap flat() const;
    static QString key(int band) { return "band" + QString::number(band); }

    /// Recorded actions know them by their places here.
    static const std::vector<QMBands> &all();
    /// Those with so many. Null: there are none.
    static const QMBands *withCount(int count);
};

/// The curve of an equalizer, which goes softly from the level of one band to that of the next.
class CEquPreset : public CPreset {
public:
    explicit CEquPreset(const QMBands &bands) : _bands(bands), _levels(size_t(bands.count)) {}
    /// With the levels under the bands' keys, and the gain under "preamp".
    CEquPreset(const QMBands &bands, const QVariantMap &settings);

    void SetGain(double decibels) { _gain = decibels; } ///< for all frequencies
    void SetValue(int band, double decibels);

    double GetFactorDB(double frequency) const; ///< without the gain
    QMResponse CreateFilter(double rate) const;

private:
    const QMBands _bands;
    double _gain = 0;
    std::vector<double> _levels;
};

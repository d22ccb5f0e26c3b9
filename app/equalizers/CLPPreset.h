#pragma once

#include "framework/dsp/QMResponseEffect.h"
#include "framework/effects/CPreset.h"

#include <QVariantMap>

/// How a record has to be played that was cut with another curve than today's.
class CLPPreset : public CPreset {
public:
    /// The corners of its curve (phonoCurve), in hertz.
    CLPPreset(double lobass, double bass, double high);
    /// With the corners under "lobass", "bass" and "high", and the flag under "riaa".
    explicit CLPPreset(const QVariantMap &settings);

    /// Whether the sound has already gone through a preamplifier for today's records, as it has at first:
    /// then the curve tells what is left to correct.
    void SetRIAA(bool riaa) { _riaa = riaa; }

    double Curve(double frequency) const; ///< a gain; 1 at 1000 Hz
    QMResponse CreateFilter(double rate) const;

private:
    double shape(double frequency) const;

    double _lobass, _bass, _high;
    bool _riaa = true;
};

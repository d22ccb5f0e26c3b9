#pragma once

#include "framework/dsp/QMResponseEffect.h"
#include "framework/effects/CPreset.h"

#include <QVariantMap>

/// A filter for old records, which were cut with another curve than today's.
class CLPPreset : public CPreset {
public:
    /// Sets the corners of the record's curve in hertz (see phonoCurve).
    CLPPreset(double lobass, double bass, double high);
    /// Reads the corners under "lobass", "bass" and "high", and the flag under "riaa".
    explicit CLPPreset(const QVariantMap &settings);

    /// Sets whether the sound has already passed a preamplifier for today's records. This is the default. The
    /// filter then corrects only the difference.
    void SetRIAA(bool riaa) { _riaa = riaa; }

    double Curve(double frequency) const; ///< the gain, which is 1 at 1000 Hz
    QMResponse CreateFilter(double rate) const;

private:
    double shape(double frequency) const;

    double _lobass, _bass, _high;
    bool _riaa = true;
};

#pragma once

#include "app/equalizers/QMNoiseProfile.h"
#include "framework/dsp/QMSpectrumTransformer.h"
#include "framework/sources/QMLiveEffect.h"

#include <span>

/// A noise to be removed, with the strength from the user defaults. Copies share the same table.
class QMDenoising {
public:
    QMDenoising(const QMNoiseProfile &noise, double rate); ///< `rate` is that of the sound

    const QMPowers &noise() const { return *_noise; } ///< weaker frequencies disappear
    int width() const { return _width; } ///< the number of neighbours over which powers are averaged

    /// Returns the width that the user has chosen.
    static int smearing();

private:
    std::shared_ptr<const QMPowers> _noise;
    int _width;
};

/// Attenuates each frequency according to the current share of the noise in it.
class QMDenoisingEffect : public QMLiveEffect<QMDenoising, QMSpectrumTransformer> {
public:
    /// The older method treats all channels alike, and analyses shorter blocks.
    enum Method { Newer, Older };
    QMDenoisingEffect(const QString &name, const QMDenoising &denoising, Method method = usual());
    static Method usual(); ///< the user's choice

    std::shared_ptr<QMEffectSource> another() const override;

protected:
    void transformSpectra(std::vector<Spectrum> &spectra) override;

private:
    void makeGains(std::span<const Spectrum> spectra);
    void applyGains(Spectrum &spectrum) const;

    const Method _method;
    QMPowers _gains; ///< one for each power of the noise
};

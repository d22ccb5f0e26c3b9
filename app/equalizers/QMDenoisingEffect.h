#pragma once

#include "app/equalizers/QMNoiseProfile.h"
#include "framework/dsp/QMSpectrumTransformer.h"
#include "framework/sources/QMLiveEffect.h"

#include <span>

/// What is taken out of a sound: a noise, as strongly as the user defaults say. Copies share the table.
class QMDenoising {
public:
    QMDenoising(const QMNoiseProfile &noise, double rate); ///< of the sound

    const QMPowers &noise() const { return *_noise; } ///< frequencies as weak as that disappear
    int width() const { return _width; }              ///< over which powers are smeared out

    /// The one that the user has set.
    static int smearing();

private:
    std::shared_ptr<const QMPowers> _noise;
    int _width;
};

/// Weakens each frequency by as much as the noise has a part in it at the moment.
class QMDenoisingEffect : public QMLiveEffect<QMDenoising, QMSpectrumTransformer> {
public:
    /// The older method treats all channels alike, and hears shorter stretches.
    enum Method { Newer, Older };
    QMDenoisingEffect(const QString &name, const QMDenoising &denoising, Method method = usual());
    static Method usual(); ///< the user's

    std::shared_ptr<QMEffectSource> another() const override;

protected:
    void transformSpectra(std::vector<Spectrum> &spectra) override;

private:
    void makeGains(std::span<const Spectrum> spectra);
    void applyGains(Spectrum &spectrum) const;

    const Method _method;
    QMPowers _gains; ///< for the noise's powers
};

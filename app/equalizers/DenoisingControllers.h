#pragma once

#include "app/equalizers/QMDenoisingEffect.h"
#include "app/equalizers/QMFilterController.h"

#include <QCoreApplication>

class QMNoiseLearner;

/// White noise, which is described by its level alone.
class QMWhiteNoiseController : public QMEffectController {
public:
    QMWhiteNoiseController();
    static const QVariantMap defaults;
    static QMNoiseProfile noise(const QVariantMap &settings, double rate);

protected:
    std::shared_ptr<QMEffectSource> preview() override { return _effect; }
    void updateSettings() override;

private:
    const std::shared_ptr<QMDenoisingEffect> _effect;
};

/// Noise in bands, with its levels in the picture. It can be learned from the preview.
class QMMultibandNoiseController : public QMCurveController {
    Q_DECLARE_TR_FUNCTIONS(QMMultibandNoiseController)
public:
    QMMultibandNoiseController();
    static const QMBands &bands();
    static QVariantMap defaults();
    static QMNoiseProfile noise(const QVariantMap &settings, double rate);
    /// The settings that describe a noise best.
    static QVariantMap settingsFor(const QMNoiseProfile &noise, double rate);

    void setTrack(const std::shared_ptr<QMTrack> &track) override;

protected:
    QMCurveView::Curve curve() const override;
    double bandFor(double decibels) const override;
    std::shared_ptr<QMEffectSource> preview() override { return _effect; }
    void updateSettings() override;

private:
    void learnNoise(bool on);
    void stopPlaying(const platform::Notice &);

    QPushButton *const _learnButton;
    const std::shared_ptr<QMNoiseLearner> _learner; ///< hears what the effect reads
    const std::shared_ptr<QMDenoisingEffect> _effect;
};

class QMFrequencyBandController : public QMCurveController {
    Q_DECLARE_TR_FUNCTIONS(QMFrequencyBandController)
public:
    QMFrequencyBandController() : QMCurveController("FrequencyBand", "QMFrequencyBand", defaults) {}
    static const QVariantMap defaults;
    /// Nothing between "leftfreq" and "rightfreq", with edges of "width" around them.
    static QMResponse::Gain gain(const QVariantMap &settings);
    void setTrack(const std::shared_ptr<QMTrack> &track) override;

protected:
    QMCurveView::Curve curve() const override;
    bool validateDialog() override;
};

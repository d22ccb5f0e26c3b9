#pragma once

#include "app/equalizers/QMDenoisingEffect.h"
#include "app/equalizers/QMFilterController.h"

#include <QCoreApplication>

class QMNoiseLearner;

/// The dialog for white noise, whose only setting is the level.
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

/// The dialog for noise in bands, whose levels it shows as a curve. The noise can be learned from the
/// preview.
class QMMultibandNoiseController : public QMCurveController {
    Q_DECLARE_TR_FUNCTIONS(QMMultibandNoiseController)
public:
    QMMultibandNoiseController();
    static const QMBands &bands();
    static QVariantMap defaults();
    static QMNoiseProfile noise(const QVariantMap &settings, double rate);
    /// Returns the settings that describe a noise best.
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
    const std::shared_ptr<QMNoiseLearner> _learner; ///< gets the sound that the effect reads
    const std::shared_ptr<QMDenoisingEffect> _effect;
};

class QMFrequencyBandController : public QMCurveController {
    Q_DECLARE_TR_FUNCTIONS(QMFrequencyBandController)
public:
    QMFrequencyBandController() : QMCurveController("FrequencyBand", "QMFrequencyBand", defaults) {}
    static const QVariantMap defaults;
    /// Returns a gain of 0 between "leftfreq" and "rightfreq", with edges of the given "width".
    static QMResponse::Gain gain(const QVariantMap &settings);
    void setTrack(const std::shared_ptr<QMTrack> &track) override;

protected:
    QMCurveView::Curve curve() const override;
    bool validateDialog() override;
};

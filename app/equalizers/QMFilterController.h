#pragma once

#include "app/equalizers/CEquPreset.h"
#include "framework/controls/QMCurveView.h"
#include "framework/dsp/QMResponseEffect.h"
#include "framework/effects/QMEffectController.h"

/// The dialog of an effect that changes frequencies. It shows a curve in the QMCurveView named "curve" of its
/// form.
class QMCurveController : public QMEffectController {
public:
    QMCurveController(const QString &form, const QString &settingsName, const QVariantMap &defaults);

    void setTrack(const std::shared_ptr<QMTrack> &track) override;

protected:
    /// Returns the curve for the current settings.
    virtual QMCurveView::Curve curve() const = 0;
    void updateSettings() override { _view->setCurve(curve()); }

    /// Shows bands. They can be changed by the points of the curve and the button "makeFlat".
    void showBands(const QMBands &bands);
    /// Returns the value that a band needs to have its point at this level.
    virtual double bandFor(double decibels) const { return decibels; }

private:
    QMCurveView *const _view;
};

/// A dialog with a preview, for filters that don't change over time.
class QMFilterController : public QMCurveController {
public:
    using QMCurveController::QMCurveController;

protected:
    std::shared_ptr<QMEffectSource> preview() override { return _effect; }
    virtual QMResponse response() const = 0;
    void updateSettings() override;

private:
    const std::shared_ptr<QMResponseEffect> _effect = std::make_shared<QMResponseEffect>(
        QString(), QMResponse([](double) { return 1.0; }, rate()), QMResponseEffect::Small);
};

class QMEqualizerController : public QMFilterController {
public:
    explicit QMEqualizerController(const QMBands &bands);
    static QVariantMap defaults(const QMBands &bands);

protected:
    QMCurveView::Curve curve() const override;
    QMResponse response() const override;

private:
    const QMBands _bands;
};

/// The dialog for records that were cut with other curves than today's.
class QMLPController : public QMFilterController {
public:
    QMLPController();
    static const QVariantMap defaults;

protected:
    QMCurveView::Curve curve() const override;
    QMResponse response() const override;
};

#pragma once

#include "app/equalizers/QMNoiseProfile.h"
#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>
#include <optional>

/// Takes out a noise that is described by its settings, or was learned.
class QMNoiseAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMNoiseAction)
public:
    using QMStandardBatchAction::QMStandardBatchAction;

protected:
    virtual QMNoiseProfile noise(double rate) const = 0;
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

/// The noise that the user last had learned.
class QMLearnedNoiseAction : public QMNoiseAction {
public:
    QMLearnedNoiseAction();
    bool hasSettings() const override { return false; }
    bool canChange(const QMTrack &track, const QMSoundSelection &selected) const override;

    /// The main thread's. Nothing: there is none.
    static std::optional<QMNoiseProfile> learned;

protected:
    QMNoiseProfile noise(double) const override { return *_noise; }

private:
    const std::optional<QMNoiseProfile> _noise = learned;
};

/// White noise of a level.
class QMDenoisingAction : public QMNoiseAction {
public:
    QMDenoisingAction();
    QString nameWithSettings(const QVariant &settings) const override;
    QMSettingsDialog *makeController() const override;

protected:
    QMNoiseProfile noise(double rate) const override;
};

/// Noise with a level in each of five bands.
class QMMultibandNoiseAction : public QMNoiseAction {
public:
    QMMultibandNoiseAction();
    QMSettingsDialog *makeController() const override;
    /// Not when it was stored with another number of bands.
    bool canChange(const QMTrack &track, const QMSoundSelection &selected) const override;
    QVariant recorded() const override;
    void setRecorded(const QVariantMap &recorded) override;

protected:
    QMNoiseProfile noise(double rate) const override;

private:
    int _bands;
};

/// All frequencies between two.
class QMFrequencyBandAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMFrequencyBandAction)
public:
    QMFrequencyBandAction();
    QMSettingsDialog *makeController() const override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

/// A steady level.
class QMOffsetAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMOffsetAction)
public:
    QMOffsetAction() : QMStandardBatchAction("QMOffsetAction", tr("Suppress DC Offset"), {}) {}
    bool hasSettings() const override { return false; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

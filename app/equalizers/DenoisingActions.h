#pragma once

#include "app/equalizers/QMNoiseProfile.h"
#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>
#include <optional>

/// The base of actions that remove a noise, which is either described by settings or has been learned.
class QMNoiseAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMNoiseAction)
public:
    using QMStandardBatchAction::QMStandardBatchAction;

protected:
    virtual QMNoiseProfile noise(double rate) const = 0;
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

/// Removes the noise that the user has learned last.
class QMLearnedNoiseAction : public QMNoiseAction {
public:
    QMLearnedNoiseAction();
    bool hasSettings() const override { return false; }
    bool canChange(const QMTrack &track, const QMSoundSelection &selected) const override;

    /// The learned noise, if there is one. Use it on the main thread.
    static std::optional<QMNoiseProfile> learned;

protected:
    QMNoiseProfile noise(double) const override { return *_noise; }

private:
    const std::optional<QMNoiseProfile> _noise = learned;
};

/// Removes white noise with a given level.
class QMDenoisingAction : public QMNoiseAction {
public:
    QMDenoisingAction();
    QString nameWithSettings(const QVariant &settings) const override;
    QMSettingsDialog *makeController() const override;

protected:
    QMNoiseProfile noise(double rate) const override;
};

/// Removes noise with a level for each of five bands.
class QMMultibandNoiseAction : public QMNoiseAction {
public:
    QMMultibandNoiseAction();
    QMSettingsDialog *makeController() const override;
    /// Returns false for stored settings with another number of bands.
    bool canChange(const QMTrack &track, const QMSoundSelection &selected) const override;
    QVariant recorded() const override;
    void setRecorded(const QVariantMap &recorded) override;

protected:
    QMNoiseProfile noise(double rate) const override;

private:
    int _bands;
};

/// Removes all frequencies between two limits.
class QMFrequencyBandAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMFrequencyBandAction)
public:
    QMFrequencyBandAction();
    QMSettingsDialog *makeController() const override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

/// Removes a constant offset.
class QMOffsetAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMOffsetAction)
public:
    QMOffsetAction() : QMStandardBatchAction("QMOffsetAction", tr("Suppress DC Offset"), {}) {}
    bool hasSettings() const override { return false; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

// The fades. They don't smooth the ends of their range, where the sound is meant to be silent or unchanged.

/// Fades the selection in or out.
class QMFadingsAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMFadingsAction)
public:
    /// Creates a fade for the direction "in" or "out", with a curve from QMFadingsEffect::Type. The user's
    /// curve is "QMFadingType".
    QMFadingsAction(const QString &direction, int curve);
    QString title() const override { return fadesIn() ? tr("Fade In") : tr("Fade Out"); }
    bool hasSettings() const override { return false; }
    double approximateDuration() const override { return 0.5; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;

private:
    bool fadesIn() const { return settings() == "in"; }

    const int _curve;
};

/// The base of fades and crossfades whose only setting is "duration", in seconds.
class QMTimedFadeAction : public QMStandardBatchAction {
public:
    /// The dialog remembers the duration under `settingsName`.
    QMTimedFadeAction(const QString &className, const QString &title, const QString &settingsName);
    QMSettingsDialog *makeController() const override;

protected:
    int64_t fadingFrames(const QMTrack &track) const;

private:
    const QString _settingsName;
};

/// Fades the selection in at its beginning, and out at its end.
class QMSymmetricFadeAction : public QMTimedFadeAction {
    Q_DECLARE_TR_FUNCTIONS(QMSymmetricFadeAction)
public:
    QMSymmetricFadeAction();
    double approximateDuration() const override { return 0.5; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

/// Changes the volume evenly from one level to another.
class QMRampAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMRampAction)
public:
    QMRampAction();
    QMSettingsDialog *makeController() const override;
    double approximateDuration() const override { return 0.5; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

#pragma once

#include "app/effects/Fades.h"

// Crossfades put two stretches over one another: one fades out while the other fades in, and the track
// becomes as much shorter. They work on all channels.

/// Puts what is selected over what lies before it, or behind it.
class QMTransitionAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMTransitionAction)
public:
    enum Direction { Right = 0, Left = 1 };
    explicit QMTransitionAction(Direction direction);
    QString title() const override;
    bool hasSettings() const override { return false; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;

private:
    bool goesLeft() const { return settings().toMap()["direction"].toInt() == Left; }
};

/// Puts what lies behind a place over what lies before it.
class QMCrossfadeAction : public QMTimedFadeAction {
    Q_DECLARE_TR_FUNCTIONS(QMCrossfadeAction)
public:
    QMCrossfadeAction();
    QString nameWithSettings(const QVariant &) const override { return tr("Crossfade"); }
    bool canChange(const QMTrack &track, const QMSoundSelection &selected) const override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

/// Puts the end of a range over its beginning, so that it can be played again and again without a jump.
class QMLoopCrossfadeAction : public QMTimedFadeAction {
    Q_DECLARE_TR_FUNCTIONS(QMLoopCrossfadeAction)
public:
    QMLoopCrossfadeAction();

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

#pragma once

#include "app/effects/Fades.h"

// Crossfades move two parts of a track over each other. One fades out while the other fades in, which makes
// the track shorter by their length. They work on all channels.

/// Crossfades the selection with the sound before it, or with that behind it.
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

/// Crossfades the sound before the insertion point with that behind it.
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

/// Crossfades the end of a range with its beginning, so that it can be played as a loop without a jump.
class QMLoopCrossfadeAction : public QMTimedFadeAction {
    Q_DECLARE_TR_FUNCTIONS(QMLoopCrossfadeAction)
public:
    QMLoopCrossfadeAction();

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

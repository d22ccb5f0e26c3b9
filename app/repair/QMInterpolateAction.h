#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// Repairs a short damaged part, such as a click, by interpolating it from the sound around it.
class QMInterpolateAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMInterpolateAction)
public:
    /// As stored in settings.
    enum Channels { Left = 1, Right = 2, Selected = 3 };
    explicit QMInterpolateAction(Channels channels);

    /// Returns whether a selection can be repaired: it isn't empty, and shorter than 0.2 seconds.
    static bool isShort(int64_t frames, double rate) { return frames > 0 && double(frames) < 0.2 * rate; }

    bool hasSettings() const override { return false; }
    bool canChange(const QMTrack &track, const QMSoundSelection &selected) const override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

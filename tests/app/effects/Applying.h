#pragma once

#include "framework/effects/QMStandardBatchAction.h"
#include "framework/services/QMTaskController.h"
#include "tests/support/Samples.h"
#include "tests/support/SmartEdits.h"

#include <gtest/gtest.h>

/// Returns all samples of a track with sound in floats, interleaved.
inline std::vector<float> floatsOf(const QMTrack &track) {
    const QMSoundData data = track.sound()->data();
    std::vector<float> samples(size_t(data.length() * data.quality().channels()));
    data.read(samples.data(), 0, data.length());
    return samples;
}

/// Applies an action to a selection. The given settings replace its defaults.
inline platform::Result<> apply(QMStandardBatchAction &action, QMTrack &track,
                                const QMSoundSelection &selected, const QVariantMap &settings = {}) {
    QVariantMap all = action.settings().toMap();
    all.insert(settings);
    if (!settings.isEmpty())
        action.setSettings(all);
    return action.applyTo(track, selected, *QMTaskController::taskWithName(""));
}

/// Returns the samples after the action.
inline std::vector<float> changed(QMStandardBatchAction &&action, const QVariantMap &settings,
                                  const std::vector<float> &samples, int channels = 1, double rate = 44100,
                                  QMSoundSelection selected = {}) {
    setSmartEdits(0);
    const auto track = trackOf(dataOf(samples, channels, rate));
    if (selected.isEmpty())
        selected = {0, track->sound()->length(), selected.mask()};
    EXPECT_TRUE(apply(action, *track, selected, settings));
    return floatsOf(*track);
}

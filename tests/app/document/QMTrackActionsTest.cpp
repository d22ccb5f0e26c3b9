#include "app/document/QMTrackActions.h"

#include "framework/model/QMMarkerList.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "tests/support/Samples.h"

#include <gtest/gtest.h>

static QMBatchSound perform(const QMBatchAction &action, const QMBatchSound &sound) {
    const auto done = action.perform(sound, *QMTaskController::taskWithName(""));
    EXPECT_TRUE(done);
    return done.value_or(QMBatchSound());
}

static std::shared_ptr<QMTrack> trackAt(int type, int channels) {
    const auto track =
        trackOf(dataOf(std::vector<int16_t>(size_t(48'000 * channels), 1000), channels, 48'000));
    track->metadata()->setValue("type", type);
    return track;
}

/// Tracks at the back stay at the back.
TEST(TrackActions, ChangeChannelsAndKeepThePlace) {
    const QMBatchSound sound = {{trackAt(1, 2), trackAt(0, 2), trackAt(1, 1), trackAt(4, 1)}};
    const auto places = [&](const QMBatchAction &action, int channels) {
        std::vector<int> places;
        for (const auto &track : perform(action, sound).tracks) {
            EXPECT_EQ(track->sound()->quality().channels(), channels);
            EXPECT_EQ(samplesOf(*track), std::vector<int16_t>(size_t(48'000 * channels), 1000));
            places.push_back(track->type());
        }
        return places;
    };
    EXPECT_EQ(places(QMMakeMonoAction(), 1), (std::vector{5, 2, 1, 4}));
    EXPECT_EQ(places(QMMakeStereoAction(), 2), (std::vector{1, 0, 0, 1}));
    EXPECT_EQ(perform(QMBounceAction(), sound).tracks.size(), 1);
}

TEST(TrackActions, TakeMarkersAlongToAnotherRate) {
    QMMarker marker;
    marker.position = 24'000;
    const auto changed = [&](const QVariantMap &settings) {
        QMQualityAction action;
        action.setSettings(settings);
        const auto markers = platform::archivedValue(std::make_shared<QMMarkerList>(std::vector{marker}));
        const QMBatchSound sound = perform(action, {{trackAt(0, 2)}, {{"QMMarkerList", markers}}});
        const auto list = platform::archivedObject<QMMarkerList>(sound.metadata["QMMarkerList"]);
        return std::tuple(sound.tracks.front()->sound()->length(), list->markers().front().position,
                          sound.metadata["QMBitdepth"].toInt());
    };
    using Changed = std::tuple<int64_t, int64_t, int>;
    EXPECT_EQ(changed({{"rate", 24'000.0F}, {"depth", 24}}), Changed(24'000, 12'000, 24));
    EXPECT_EQ(changed({{"rate", 24'000.0F}, {"depth", 8}, {"resample", true}}), Changed(48'000, 24'000, 8));
}

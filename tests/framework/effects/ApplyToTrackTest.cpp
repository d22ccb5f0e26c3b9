#include "framework/effects/ApplyToTrack.h"

#include "framework/services/QMTaskController.h"
#include "framework/sources/QMSoundGenerator.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Samples.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

/// The right channel may still be selected from a stereo track.
TEST(ApplyToTrack, ChangesAMonoTrackWhateverChannelIsSelected) {
    platform::UserDefaults::standard().setValue("QMSmartEdit", false);
    const auto track = trackOf(dataOf(std::vector<int16_t>(10, 7)));
    track->sound()->setSelection({2, 4, 0b10});
    const auto silence = std::make_shared<QMSoundGenerator>(2);
    for (const QMSoundSelection &range : {track->selectionForEffect(), QMSoundSelection(6, 8, 0b10)})
        ASSERT_TRUE(applyToTrack(*silence, *track, range, *QMTaskController::taskWithName("")));
    EXPECT_THAT(samplesOf(*track), ElementsAre(7, 7, 0, 0, 7, 7, 0, 0, 7, 7));
}

#include "app/window/EditPreview.h"

#include "framework/services/QMUndoableMutableDictionary.h"
#include "framework/sources/QMAudioSource.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Samples.h"

#include <gtest/gtest.h>

namespace {

/// How many frames are played, and which frame of the track is in their middle, where nothing fades.
struct Heard {
    int64_t frames;
    double middle;
    bool operator==(const Heard &) const = default;
    friend void PrintTo(const Heard &heard, std::ostream *out) {
        *out << heard.frames << " frames around " << heard.middle;
    }
};

Heard heard(const std::shared_ptr<QMAudioSource> &source) {
    const platform::AudioBlock block(source->format(), 3000);
    source->start();
    const int64_t frames = source->retrieveAll(block.buffers(), block.frames());
    source->stop();
    return {frames, std::round(double(block.buffers().samples<float>(0)[frames / 2]) * 2000)};
}

TEST(EditPreview, PlaysHalfASecondOfWhatAnEditWouldChange) {
    std::vector<float> ramp(1500); // a sound at 1000 Hz whose samples tell their frame
    for (size_t i = 0; i < ramp.size(); ++i)
        ramp[i] = float(i) / 2000;
    const auto track = trackOf(dataOf(ramp, 1, 1000));
    track->sound()->setSelection({400, 1000});
    EXPECT_EQ(heard(selectionPreview(*track, false)), (Heard{500, 650}));
    EXPECT_EQ(heard(selectionPreview(*track, true)), (Heard{500, 750}));
    EXPECT_EQ(heard(editPreview(*track, false)), (Heard{1500, 750}));
    EXPECT_EQ(heard(editPreview(*track, true)), (Heard{900, 1050})) << "as if it were deleted";
    platform::UserDefaults::standard().setValue("QMEditPreviewSize", 0);
    EXPECT_EQ(heard(selectionPreview(*track, false)), (Heard{500, 650})) << "a preview always has a length";

    track->metadata()->setValue("volume", 0.5);
    EXPECT_EQ(heard(editPreview(*track, true)), (Heard{900, 525}));

    track->sound()->setSelection({1300, 1400});
    EXPECT_EQ(heard(selectionPreview(*track, false)), (Heard{200, 1400})) << "the sound ends there";
    track->sound()->setSelection({100, 200});
    EXPECT_EQ(heard(selectionPreview(*track, true)), (Heard{200, 100})) << "the sound begins there";
}

} // namespace

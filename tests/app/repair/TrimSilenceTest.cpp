#include "app/repair/QMTrimSilence.h"
#include "platform/base/KeyedArchive.h"
#include "tests/app/effects/Applying.h"

/// The sound begins and ends far from the ends of the track, so that not all of it is read.
TEST(QMTrimSilence, LeavesWhatIsWanted) {
    setSmartEdits(10);
    const auto trimmed = [](const QVariantMap &settings, float noise = 0) {
        std::vector<float> samples(2 * 200'000, noise);
        samples[2 * 50'000 + 1] = samples[2 * 149'999] = 0.5F;
        const auto track = trackOf(dataOf(samples, 2, 1000));
        track->sound()->setSelection({50'000, 50'001});
        QMTrimSilence trim;
        EXPECT_TRUE(apply(trim, *track, {5, 6}, settings));
        EXPECT_EQ(track->sound()->selection().length(), 1);
        return std::pair(track->sound()->selection().start(), track->sound()->length());
    };
    using Result = std::pair<int64_t, int64_t>;
    EXPECT_EQ(trimmed({}), Result(2, 100'004));
    EXPECT_EQ(trimmed({{"QMLeftoverStart", 100.0}, {"QMTrimEnd", false}}), Result(102, 150'102));
    EXPECT_EQ(trimmed({{"QMLeftoverEnd", 60'000.0}}), Result(2, 150'002));
    EXPECT_EQ(trimmed({}, 0.001F), Result(50'000, 200'000));
    EXPECT_EQ(trimmed({{"QMTotal", false}, {"QMLevel", -59.0}}, 0.001F), Result(2, 100'004));
    EXPECT_EQ(trimmed({{"QMTotal", false}, {"QMLevel", -61.0}}, 0.001F), Result(50'000, 200'000));
}

TEST(QMTrimSilence, LeavesThatOfASilentTrack) {
    const auto left = [](const QVariantMap &settings) {
        const auto track = trackOf(QMSoundData::silence({1000, 2, 1}, 10'000));
        QMTrimSilence trim;
        EXPECT_TRUE(apply(trim, *track, {}, settings));
        return track->sound()->length();
    };
    EXPECT_EQ(left({{"QMLeftoverStart", 100.0}, {"QMLeftoverEnd", 300.0}}), 400);
    EXPECT_EQ(left({{"QMLeftoverStart", 8000.0}, {"QMLeftoverEnd", 8000.0}}), 10'000);
    EXPECT_EQ(left({{"QMTrimEnd", false}}), 2);
    EXPECT_EQ(left({}), 0);
}

TEST(QMTrimSilence, KeepsItsSettingsInBatchDocuments) {
    const auto trim = std::make_shared<QMTrimSilence>();
    const QVariantMap settings = {{"QMTotal", false},  {"QMLevel", -40.0},         {"QMTrimStart", false},
                                  {"QMTrimEnd", true}, {"QMLeftoverStart", 100.0}, {"QMLeftoverEnd", 0.5}};
    trim->setSettings(settings);
    const auto bytes = platform::writeArchive(platform::archivedValue(trim));
    const auto read =
        platform::readArchive(*bytes, {{"QMTrimSilence", [](const platform::ArchiveDecoder &decoder) {
                                            const auto decoded = std::make_shared<QMTrimSilence>();
                                            decoded->decode(decoder);
                                            return platform::archivedValue(decoded);
                                        }}});
    ASSERT_TRUE(read);
    EXPECT_EQ(platform::archivedObject<QMTrimSilence>(*read)->settings(), QVariant(settings));
}

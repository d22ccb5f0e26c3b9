#include "framework/model/QMDataFragment.h"

#include "platform/system/Folders.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/OwnMounts.h"
#include "tests/support/Samples.h"

#include <QDir>
#include <QStorageInfo>
#include <gtest/gtest.h>
#include <random>

static const QMSoundQuality Mono16(44100, 2, 1);

static QDir temporaryFiles() { return QDir(*platform::temporaryFolder(), "Temp_Velm_*.velmoratemp"); }

/// Returns a fragment in which each sample is the given number.
static std::shared_ptr<const QMDataFragment> fragment(int16_t number, int64_t frames) {
    const std::vector<int16_t> samples(size_t(frames), number);
    return QMDataFragment::store(Mono16, samples.data(), frames);
}

static bool holds(const QMDataFragment &fragment, int16_t number) {
    std::vector<int16_t> samples(size_t(fragment.frames()));
    fragment.readData(samples.data(), 0, fragment.frames() * 2);
    return std::all_of(samples.begin(), samples.end(), [=](int16_t sample) { return sample == number; });
}

TEST(QMDataFragment, LiesOnDiskBeyondTheBudgetUntilNobodyHoldsIt) {
    platform::UserDefaults::standard().setValue("QMMaxRAMUsage", 2);
    std::vector<std::shared_ptr<const QMDataFragment>> fragments;
    std::mt19937 random(2);
    for (int16_t i = 0; i < 400; i++) {
        fragments.push_back(fragment(i, 1 + int64_t(random() % 300'000)));
        if (i % 3 == 0)
            fragments[random() % fragments.size()].reset(); // later fragments use its space again
    }
    const qsizetype files = temporaryFiles().count();
    EXPECT_GE(files, 1);
    EXPECT_LE(files, 2);
    for (int16_t i = 0; i < 400; i++)
        ASSERT_TRUE(!fragments[size_t(i)] || holds(*fragments[size_t(i)], i)) << i;
    fragments.clear();
    EXPECT_EQ(temporaryFiles().count(), 0);
}

TEST(QMDataFragment, NeedsNoRoomForSilence) {
    withOwnMounts([&] {
        platform::UserDefaults::standard().setValue("QMMaxRAMUsage", 0);
        mountDisk(*platform::temporaryFolder(), "size=64k,mode=700");
        const auto silent = fragment(0, 1'000'000);
        EXPECT_TRUE(holds(*silent, 0));
        EXPECT_EQ(silent->summary().peak(0, 0, 1'000'000), QMPeak(0, 0));
        EXPECT_THROW(fragment(1, 1'000'000), QMStorageError);
    });
}

TEST(QMDataFragment, LeavesASoundAsItWasWhenTheDiskIsFull) {
    const QString folder = *platform::temporaryFolder();
    withOwnMounts([&] {
        platform::UserDefaults::standard().setValue("QMMaxRAMUsage", 0);
        mountDisk(folder, "size=3m,mode=700");
        const std::vector<int16_t> samples(500'000, 1);
        const auto sound = QMSound::soundWithData(dataOf(samples));
        QMSoundData longer = sound->data();
        while (longer.length() < 4'000'000)
            longer = longer.joined(longer);
        const auto converted = QMSound::soundWithData(longer)->convertToQuality({44100, 3, 1});
        ASSERT_FALSE(converted);
        EXPECT_TRUE(converted.error().text.contains("free space")) << converted.error().text.toStdString();
        EXPECT_EQ(sound->length(), 500'000);
        EXPECT_EQ(samplesOf(sound->data()), samples);

        std::vector<QMSoundData> others;
        EXPECT_THROW(while (others.size() < 100) others.push_back(dataOf(std::vector<int16_t>(50'000, 1))),
                     QMStorageError);
        EXPECT_GT(QStorageInfo(folder).bytesAvailable(), 300'000) << "a recording needs room";
    });
}

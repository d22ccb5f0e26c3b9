/*
 * Sends one mono track with two effects through several routes and checks that the same sound
 * comes out. Flattening the track gives the reference, which must match the dry input within 1e-6.
 * Flattening the document, saving to a file and playing on fake devices are then compared exactly
 * with that reference, with the track's offset as silence in front.
 */
#include "app/formats/QMWaveFormat.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/services/QMTaskController.h"
#include "tests/app/document/Editing.h"
#include "tests/support/LateUnit.h"
#include "tests/support/Playing.h"

#include <QTemporaryDir>
#include <cmath>
#include <gtest/gtest.h>

using Samples = std::vector<float>;

static Samples floatsOf(const QMTrack &track) {
    Samples samples(size_t(track.sound()->length() * track.sound()->quality().channels()));
    track.sound()->readData(samples.data(), 0, track.sound()->length());
    return samples;
}

/// Returns the samples of a copy of a track after a command.
static Samples after(const std::shared_ptr<QMTrack> &track, const QString &command) {
    const auto document = QMSoundDocument::documentFromTracks({track->duplicateTrack()});
    EXPECT_TRUE(perform(*document, command));
    EXPECT_TRUE(document->tracks()[0]->effects().empty());
    return floatsOf(*document->tracks()[0]);
}

static Samples saved(const std::shared_ptr<QMTrack> &track) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("Sound.wav");
    const auto task = QMTaskController::taskWithName("Files");
    // The result is compared for exact equality with float samples, so a depth that rounds them
    // would make the test fail.
    QVariantMap metadata = {{"QMBitdepth", 32}};
    EXPECT_TRUE(QMWaveFormat().writer()->writeTracks({track}, path, metadata, *task));
    return floatsOf(*QMWaveFormat().reader()->readSoundFromFile(path, metadata, *task).value()[0]);
}

/// Returns the sound of a track as it is played from the start of the timeline on.
static Samples played(const std::shared_ptr<QMTrack> &track) {
    FakeDevices devices;
    const auto player = playerOf({track}, {0, track->offset() + track->sound()->length()});
    EXPECT_TRUE(player->start());
    run(devices, *player, 0.5);
    stop(devices, *player);
    // A mono track must reach both speakers alike, so it is enough to return one channel.
    EXPECT_EQ(devices.played("speaker", 0), devices.played("speaker", 1));
    return devices.played("speaker", 0);
}

TEST(Effects, SoundAlikeWhereverATrackIsPlayedBouncedOrSaved) {
    constexpr size_t Offset = 1000, Length = 20'000;
    Samples samples;
    for (size_t i = 0; i < Length; i++)
        samples.push_back(std::sin(float(i * i) * 1e-5F) / 2);
    const auto track = trackOf(dataOf(samples, 1, 48000));
    track->setOffset(Offset);
    track->setEffects({std::make_shared<LateUnit>(700), std::make_shared<LateUnit>(1500)});

    const Samples bounced = after(track, "flattenTrack:");
    ASSERT_EQ(bounced.size(), Length);
    // Both sides use the same index, so a delay that the two units leave behind would show up
    // here.
    for (size_t i = 0; i < Length; i++)
        ASSERT_NEAR(bounced[i], samples[i], 1e-6) << i;
    EXPECT_EQ(QMWaveFormat().unfaithfulReasons({track}, {}).size(), 1) << "they will be part of the file";
    // The offset turns into silence: 1000 + 20,000 = 21,000 frames are expected.
    Samples onTimeline(Offset);
    onTimeline.insert(onTimeline.end(), bounced.begin(), bounced.end());
    EXPECT_EQ(after(track, "flatten:"), onTimeline);
    EXPECT_EQ(saved(track), onTimeline);
    Samples heard = played(track);
    ASSERT_GT(heard.size(), onTimeline.size());
    // Half a second at 48000 is about 24,000 frames, so what was played behind the end of the
    // track is cut off before comparing.
    heard.resize(onTimeline.size());
    EXPECT_EQ(heard, onTimeline);
    closeAll();
}

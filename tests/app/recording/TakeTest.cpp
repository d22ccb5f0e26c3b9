#include "app/recording/Take.h"
#include "app/recording/QMSoundDumper.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/CTempFile.h"
#include "platform/events/Threads.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "tests/support/CodecTest.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Killed.h"

#include <QDir>
#include <cmath>
#include <numbers>

using namespace testing;

namespace {

constexpr int64_t Second = 48000, Block = 4096;

/// Returns a sample of a tone. Each channel of a configuration has its own.
float tone(int channel, int64_t frame) {
    constexpr double Pitches[] = {440, 550, 660, 770, 880, 60};
    return 0.4F * float(std::sin(2 * std::numbers::pi * Pitches[channel] * double(frame) / Second));
}

void append(Take &take, int configuration, int64_t frames) {
    const platform::AudioBlock block(
        platform::StreamDescription::native(Second, QMRecorderSource::channelsOf(configuration)), Block);
    for (int64_t done = 0; done < frames; done += Block) {
        for (int channel = 0; channel < block.buffers().count(); channel++)
            for (int64_t i = 0; i < Block; i++)
                block.buffers().samples<float>(channel)[i] = tone(channel, done + i);
        ASSERT_TRUE(take.append(block.buffers(), Block));
    }
}

/// Returns how well the tracks match the tones of a configuration, in the worst channel. 1: exactly.
double likeness(const QMSoundFormat::Tracks &tracks) {
    double least = 1;
    int channel = 0;
    for (const auto &track : tracks) {
        const QMSoundQuality quality(Second, 4, track->sound()->quality().channels());
        const auto sound = track->sound()->convertToQuality(quality);
        std::vector<float> samples(size_t(Second * quality.channels()));
        (*sound)->data().read(samples.data(), Second / 4, Second);
        for (int side = 0; side < quality.channels(); side++, channel++) {
            double product = 0, power = 0, wanted = 0;
            for (int64_t i = 0; i < Second; i++) {
                const double sample = samples[size_t(i * quality.channels() + side)],
                             right = tone(channel, Second / 4 + i);
                product += sample * right;
                power += sample * sample;
                wanted += right * right;
            }
            least = std::min(least, product / std::sqrt(power * wanted + 1e-9));
        }
    }
    return least;
}

std::vector<int> channelsOf(const QMSoundFormat::Tracks &tracks) {
    std::vector<int> channels;
    for (const auto &track : tracks)
        channels.push_back(track->sound()->quality().channels());
    return channels;
}

class TakeFiles : public CodecTest, public WithParamInterface<const char *> {
protected:
    TakeFiles() : CodecTest(GetParam()) {}
};

} // namespace

TEST(Take, ACrashLeavesOneFileWithItsTracksAndMarkers) {
    const QMMarkerList::Markers markers = {{"Verse", 1000, 2}, {"Chörus", Second, 0}};
    untilKilled([&] {
        Take take({Second, 3, 2}, QMRecorderSource::Surround);
        take.setTitle("News/Today");
        take.addMarker({"Wrong", 7});
        append(take, QMRecorderSource::Surround, 2 * Second);
        take.replaceMarker(QMMarker{"Wrong", 7}, markers[0]);
        take.addMarker(markers[1]);
        platform::waitForBackground();
        beKilled();
    });
    // The crash came while the next marker was being stored.
    const QDir folder(*platform::temporaryFolder());
    const QString stored = folder.filePath(folder.entryList({"*.id3"}).value(0));
    const QByteArray tag = platform::readFile(stored).value_or(QByteArray());
    ASSERT_TRUE(platform::writeFile(QString(stored).replace("Velm_0", "Velm_9"), tag.left(tag.size() / 2)));
    const QString data = qEnvironmentVariable("XDG_DATA_HOME");
    const QStringList obstacles = {data + "/Trash", folder.filePath("Recovered")};
    // At the first start, there is no place for the file.
    for (const QString &path : obstacles)
        ASSERT_TRUE(platform::writeFile(path, ""));
    CTempFile::CleanTempFiles({});
    for (const QString &path : obstacles)
        ASSERT_TRUE(QFile::remove(path));
    CTempFile::CleanTempFiles({}, Take::titleOfTag);
    EXPECT_EQ(folder.entryList({"Temp_Velm*"}), QStringList());

    const QDir trash(data + "/Trash/files");
    ASSERT_EQ(trash.entryList({"News-Today 20*.wav"}, QDir::Files).size(), 1);
    if (QMSoundFormatManager::sharedInstance().allFormats().empty())
        loadPlugs();
    const QString path = trash.filePath(trash.entryList(QDir::Files).front());
    QVariantMap metadata;
    const auto tracks =
        QMSoundFormatManager::sharedInstance().formatForFile(path)->reader()->readSoundFromFile(
            path, metadata, *QMTaskController::taskWithName("Open"));
    ASSERT_TRUE(tracks);
    EXPECT_THAT(channelsOf(*tracks), ElementsAre(2, 2, 1, 1));
    EXPECT_EQ(tracks->front()->sound()->length(), 24 * Block);
    EXPECT_GT(likeness(*tracks), 0.999);
    EXPECT_EQ(platform::archivedObject<QMMarkerList>(metadata["QMMarkerList"])->markers(), markers);
}

TEST_P(TakeFiles, KeepTheTracksOfSurroundSoundApart) {
    const auto take = std::make_shared<Take>(QMSoundQuality(Second, 2, 2), QMRecorderSource::Surround);
    EXPECT_EQ(take->tracks()[2]->type(), 6);
    QMSoundDumper dumper(take, {.path = saved, .format = format});
    bool hasEnded = false;
    QObject::connect(&dumper, &QMSoundDumper::ended, [&] { hasEnded = true; });
    append(*take, QMRecorderSource::Surround, 2 * Second);
    take->finish();
    EXPECT_TRUE(comesTrue([&] { return hasEnded; }));
    EXPECT_TRUE(dumper.isWhole());

    for (const char *way : {"while it was recorded", "afterwards"}) {
        const auto tracks = open(saved);
        ASSERT_TRUE(tracks) << way;
        EXPECT_THAT(channelsOf(*tracks), ElementsAre(2, 2, 1, 1)) << way;
        EXPECT_GT(likeness(*tracks), 0.95) << way;
        ASSERT_TRUE(save(take->tracks()));
    }
}

INSTANTIATE_TEST_SUITE_P(Formats, TakeFiles, Values("wav", "aiff", "flac", "ogg", "opus"),
                         [](const auto &info) { return std::string(info.param); });

#include "app/formats/FileFragment.h"

#include "app/formats/QMAIFFFormat.h"
#include "app/formats/QMWaveFormat.h"
#include "framework/model/SampleKeeping.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/formats/FormatTest.h"
#include "tests/support/OwnMounts.h"

#include <QStorageInfo>

class FileFragmentTest : public FormatTest<QMWaveFormat> {
protected:
    QMSoundData dataOf(const QMSoundFormat &format, const QString &path) {
        const Result<Tracks> tracks = open(path, format);
        return tracks ? (*tracks)[0]->sound()->data() : QMSoundData(QMSoundQuality());
    }
    static std::vector<QMPeak> waveform(const QMSoundData &data, bool *known = nullptr) {
        std::vector<int64_t> bounds;
        for (int64_t i = 0; i <= 100; i++)
            bounds.push_back(data.length() * i / 100);
        std::vector<QMPeak> peaks(100 * size_t(data.quality().channels()));
        const bool all = data.summarise(bounds, peaks.data(), known == nullptr);
        if (known)
            *known = all;
        return peaks;
    }
    static QByteArray samples(const QMSoundData &data) {
        return floatsOf(*QMTrack::trackForSound(QMSound::soundWithData(data)));
    }
    static void keep(const QMSoundData &data) {
        keepSamples({data}, [](const QString &why) { ADD_FAILURE() << why.toStdString(); });
        platform::waitForBackground();
    }
};

TEST_F(FileFragmentTest, StaysAsItIsWhateverBecomesOfTheFile) {
    const QMWaveFormat wave;
    const QMAIFFFormat aiff;
    const struct {
        const QMSoundFormat &format;
        const char *codec, *name;
    } cases[] = {{wave, "pcm_u8", "a.wav"},    {wave, "pcm_s16le", "b.wav"}, {wave, "pcm_s24le", "c.wav"},
                 {wave, "pcm_f32le", "d.wav"}, {wave, "pcm_f64le", "e.wav"}, {aiff, "pcm_s16be", "f.aiff"},
                 {aiff, "pcm_s24be", "g.aiff"}};
    for (const auto &[format, codec, name] : cases) {
        SCOPED_TRACE(codec);
        const QString path = folder.filePath(name);
        outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "aevalsrc=sin(t*t*900)|cos(t*99):d=40",
                            "-c:a", codec, path});
        const QMSoundData data = dataOf(format, path);
        const QByteArray before = samples(data);
        EXPECT_TRUE(before == decoded(path));
        bool known = true;
        waveform(data, &known);
        EXPECT_FALSE(known) << "nobody has looked at it yet";
        const std::vector<QMPeak> seen = waveform(data);

        // No view has asked for the waveform of this sound before the file is lost.
        const QMSoundData again = dataOf(format, path);
        keep(data);
        keep(again);
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        ASSERT_TRUE(file.resize(0));
        for (const QMSoundData &kept : {data, again}) {
            EXPECT_TRUE(samples(kept) == before);
            EXPECT_EQ(waveform(kept, &known), seen);
            EXPECT_TRUE(known);
        }
    }
}

TEST_F(FileFragmentTest, TellsWhatCanNoLongerBeRead) {
    outputOf("sox", {"-n", "-r", "8000", "-b", "16", original, "synth", "600", "sine"});
    const QMSoundData data = dataOf(QMWaveFormat(), original);
    const std::vector<QMPeak> seen = waveform(dataOf(QMWaveFormat(), original));
    QFile file(original);
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    const QByteArray whole = file.readAll();
    ASSERT_TRUE(file.resize(whole.size() - 1000));
    QString told;
    keepSamples({data}, [&](const QString &why) { told = why; });
    platform::waitForBackground();
    EXPECT_THAT(told.toStdString(), testing::HasSubstr("original.wav"));
    EXPECT_THROW(samples(data), QMStorageError);
    bool known = false;
    waveform(data, &known);
    EXPECT_TRUE(known) << "no view waits for more";

    ASSERT_TRUE(file.seek(0) && file.write(whole) == whole.size() && file.flush());
    EXPECT_EQ(waveform(data), seen);
}

/// A copy of a part would be of no use, and its space is better left to a recording.
TEST_F(FileFragmentTest, IsSeenButTakesNothingWhereThereIsNoRoomToKeepAll) {
    outputOf("sox", {"-n", "-r", "48000", "-b", "16", original, "synth", "600", "sine"});
    const std::vector<QMPeak> seen = waveform(dataOf(QMWaveFormat(), original));
    const QMSoundData data = dataOf(QMWaveFormat(), original);

    withOwnMounts([&] {
        const QString disk = folder.filePath("disk");
        mountDisk(disk, "size=40m");
        platform::UserDefaults::standard().setValue("QMTempFilesVolumeUUID", "QMFakeUUID:" + disk);
        platform::UserDefaults::standard().setValue("QMMaxRAMUsage", 0);
        QString told;
        keepSamples({data}, [&](const QString &why) { told = why; });
        platform::waitForBackground();
        EXPECT_NE(told, "");
        EXPECT_EQ(QStorageInfo(disk).bytesFree(), 40 << 20);
        bool known = false;
        EXPECT_EQ(waveform(data, &known), seen);
        EXPECT_TRUE(known);
    });
}

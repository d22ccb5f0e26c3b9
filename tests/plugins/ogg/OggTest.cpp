#include "framework/formats/FileParts.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/CodecTest.h"

#include <QComboBox>
#include <QElapsedTimer>
#include <QSlider>
#include <QSpinBox>
#include <cmath>

using platform::Result;
using testing::HasSubstr;
using testing::Not;

namespace {

class OggTest : public CodecTest {
protected:
    OggTest() : CodecTest("ogg") {}

    QByteArray made(const QStringList &options, const QStringList &effects) {
        outputOf("sox", QStringList{"-V1", "-n", "-b", "16"} + options + QStringList{wave} + effects);
        return outputOf("oggenc", {"-Q", "-o", "-", wave});
    }
    /// Opens a file and returns the samples of each channel.
    std::vector<std::vector<float>> channelsOf(const QByteArray &file) {
        EXPECT_TRUE(platform::writeFile(original, file));
        const Result<Tracks> tracks = open(original);
        EXPECT_TRUE(tracks);
        if (!tracks)
            return {{}, {}};
        const QMSoundData data = tracks->front()->sound()->data();
        const auto count = size_t(data.quality().channels());
        std::vector<float> samples(size_t(data.length()) * count);
        data.read(samples.data(), 0, data.length());
        std::vector<std::vector<float>> channels(count);
        for (size_t i = 0; i < samples.size(); i++)
            channels[i % count].push_back(samples[i]);
        return channels;
    }

    const QString wave = folder.filePath("sound.wav"), original = folder.filePath("original.ogg");
};

/// Returns the frequency of a tone, counted over a second.
int pitchOf(const std::vector<float> &samples, size_t from) {
    int swings = 0;
    for (size_t i = from + 1; i < from + 44100; i++)
        swings += samples[i - 1] < 0 && samples[i] >= 0;
    return swings;
}

double levelOf(const std::vector<float> &samples) {
    double sum = 0;
    for (const float sample : samples)
        sum += double(sample) * double(sample);
    return std::sqrt(2 * sum / double(samples.size()));
}

} // namespace

TEST_F(OggTest, KeepsLengthAndPlace) {
    const struct {
        int type, value;
        const char *shown;
    } cases[] = {{2, 8, "Nominal bitrate: 224"},
                 {2, 2, "Nominal bitrate: 80"},
                 {1, 160, "Nominal bitrate: 160"},
                 {0, 96, "Nominal bitrate: 96"}};
    for (const auto &[type, value, shown] : cases) {
        SCOPED_TRACE(shown);
        metadata = {{"QMOggencodingtype", type}, {"QMOggquality", value}, {"QMBitrate", value}};
        QMSoundData data({});
        saveAndOpen(clickSound(44100, 2), data);
        EXPECT_EQ(data.length(), 3 * 44100);
        EXPECT_NEAR(double(loudest(data)), 44100, 2);
        const std::string info = outputOf("ogginfo", {saved}).toStdString();
        EXPECT_THAT(info, HasSubstr(shown));
        EXPECT_THAT(info, Not(HasSubstr("WARNING")));
    }
}

TEST_F(OggTest, KeepsTags) {
    ASSERT_TRUE(platform::writeFile(original, made({}, {"synth", "0.1", "sine"})));
    const QString tags = folder.filePath("tags");
    ASSERT_TRUE(platform::writeFile(
        tags, "title=Τίτλος\nARTIST=日本語 🎵\nYEAR=1999\nCOMPOSER=Anna\nMOOD=calm\nBPM="));
    outputOf("vorbiscomment", {"-R", "-w", "-c", tags, original});
    convert(original);
    EXPECT_EQ(metadata["QMComposer"], "Anna");
    EXPECT_EQ(outputOf("vorbiscomment", {"-R", "-l", saved}).toStdString(),
              "CREATOR=Velmora Pro\nTITLE=Τίτλος\nARTIST=日本語 🎵\nDATE=1999\nCOMPOSER=Anna\nMOOD=calm\n");
}

TEST_F(OggTest, ChangesTagsWithoutEncodingAgain) {
    const QByteArray file = made({"-c", "2", "-r", "44100"}, {"synth", "2", "noise"});
    for (const QByteArray &sound : {file, file + made({"-c", "1", "-r", "8000"}, {"synth", "1", "noise"})}) {
        ASSERT_TRUE(platform::writeFile(saved, sound));
        changeTitle();
        EXPECT_THAT(outputOf("ogginfo", {saved}).toStdString(), Not(HasSubstr("WARNING")));
    }
}

TEST_F(OggTest, ATitleLeavesThePictureOfAFilm) {
    outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "testsrc=d=1:s=32x32", "-f", "lavfi", "-i",
                        "sine=d=1", "-c:v", "libtheora", "-c:a", "libvorbis", saved});
    const auto packets = [&] {
        return outputOf("ffmpeg",
                        {"-v", "error", "-i", saved, "-map", "0", "-c", "copy", "-f", "streamhash", "-"})
            .toStdString();
    };
    const std::string before = packets();
    EXPECT_THAT(before, HasSubstr("1,a"));
    changeTitle();
    EXPECT_EQ(packets(), before);
    ASSERT_TRUE(open(saved));
    EXPECT_EQ(partsLost(metadata).size(), 1) << "of which a new sound is without";
}

TEST_F(OggTest, ReadsFilesBehindEachOtherAsOneSound) {
    const QByteArray stereo = made({"-r", "44100", "-c", "2"}, {"synth", "2", "sine", "1000"}),
                     mono = made({"-r", "16000", "-c", "1"}, {"synth", "2", "sine", "500"});
    const auto channels = channelsOf(stereo + mono + stereo);
    ASSERT_EQ(channels.size(), 2);
    for (const std::vector<float> &channel : channels) {
        ASSERT_EQ(channel.size(), 6 * 44100);
        EXPECT_NEAR(pitchOf(channel, 22050), 1000, 1);
        EXPECT_NEAR(pitchOf(channel, 2 * 44100 + 22050), 500, 1);
        EXPECT_NEAR(pitchOf(channel, 4 * 44100 + 22050), 1000, 1);
    }
    EXPECT_EQ(channelsOf(mono + stereo).size(), 1);
}

TEST_F(OggTest, PutsFilesBehindSurroundSoundInFront) {
    const QStringList surround = {"-v",    "error", "-f",
                                  "lavfi", "-i",    "aevalsrc=0|0|0|0|sin(t*3000)|0:s=44100:d=1:c=5.1",
                                  "-f",    "ogg",   "-"};
    const QByteArray stereo = made({"-r", "44100", "-c", "2"}, {"synth", "1", "sine", "500"});
    ASSERT_TRUE(platform::writeFile(original, outputOf("ffmpeg", surround) + stereo));
    const Result<Tracks> tracks = open(original);
    ASSERT_TRUE(tracks);
    ASSERT_EQ(tracks->size(), 4);
    std::vector<std::vector<float>> levels;
    for (const auto &track : *tracks) {
        const QMSoundData data = track->sound()->data();
        ASSERT_EQ(data.length(), 2 * 44100);
        std::vector<float> samples(size_t(data.length() * data.quality().channels()));
        data.read(samples.data(), 0, data.length());
        const auto half = samples.begin() + std::ptrdiff_t(samples.size() / 2);
        levels.push_back({float(levelOf({samples.begin(), half})), float(levelOf({half, samples.end()}))});
    }
    EXPECT_TRUE(levels[0][0] < 0.01F && levels[0][1] > 0.5F) << "front";
    EXPECT_TRUE(levels[1][0] > 0.5F && levels[1][1] < 0.01F) << "back";
}

TEST_F(OggTest, MixesWhereMonoBegins) {
    const QByteArray mono = made({"-r", "44100", "-c", "1"}, {"synth", "1", "sine", "500"});
    const auto channels = channelsOf(
        mono + outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i",
                                   "aevalsrc=0|0|0|0|sin(t*3000)|0:s=44100:d=1:c=5.1", "-f", "ogg", "-"}));
    ASSERT_EQ(channels.size(), 1);
    EXPECT_GT(levelOf({channels[0].begin() + 44100, channels[0].end()}), 0.1);
}

TEST_F(OggTest, OpensWhatIsLeftOfADamagedFile) {
    const QByteArray whole = made({"-c", "2", "-r", "44100"}, {"synth", "2", "noise"});
    EXPECT_GT(lengthOf(whole.left(whole.size() / 2)), 15000);
    EXPECT_TRUE(missesParts(whole.left(whole.size() / 2)));
    EXPECT_FALSE(missesParts(whole));
    EXPECT_EQ(lengthOf(whole.left(100)), -1);
    bearsDamage(whole, 2 * 44100);
}

TEST_F(OggTest, OpensSoonWhateverFollows) {
    const QByteArray file = made({"-c", "2", "-r", "44100"}, {"synth", "2", "noise"});
    const auto whole = channelsOf(file);
    QElapsedTimer time;
    time.start();
    EXPECT_TRUE(channelsOf(file + QByteArray(96 << 20, '\0')) == whole);
    EXPECT_LT(time.elapsed(), 6000);
}

/// ffmpeg leaves pages whose positions are smaller than their sound.
TEST_F(OggTest, ACutFileHasNoJumps) {
    constexpr size_t Periods = 44100; // the tone repeats after that many frames
    const QString whole = folder.filePath("whole.ogg"), film = folder.filePath("whole.webm");
    ASSERT_TRUE(platform::writeFile(whole, made({"-c", "1", "-r", "44100"}, {"synth", "9", "sine", "441"})));
    outputOf("ffmpeg", {"-v", "error", "-i", whole, "-c", "copy", film});
    for (const QString &file : {whole, film}) {
        const std::vector<float> samples = channelsOf(
            outputOf("ffmpeg", {"-v", "error", "-ss", "3.3", "-i", file, "-c", "copy", "-f", "ogg", "-"}))[0];
        ASSERT_GT(samples.size(), 3 * Periods);
        float most = 0;
        for (size_t i = 4096; i < 2 * Periods; i++)
            most = std::max(most, std::abs(samples[i + Periods] - samples[i]));
        EXPECT_LT(most, 0.1F);
    }
}

TEST_F(OggTest, AsksForABitRateOnlyWhereItCounts) {
    editSettings([](QWidget *dialog) {
        auto *quality = dialog->findChild<QSlider *>("quality");
        auto *bitRate = dialog->findChild<QSpinBox *>("bitrate");
        EXPECT_EQ(quality->value(), 8);
        EXPECT_TRUE(quality->isEnabled() && !bitRate->isEnabled());
        QTest::keyClick(dialog->findChild<QComboBox *>("type"), Qt::Key_Up);
        EXPECT_TRUE(!quality->isEnabled() && bitRate->isEnabled());
        type(bitRate, "200");
    });
    const QVariantMap chosen = {{"QMOggencodingtype", 1}, {"QMOggquality", 8}, {"QMBitrate", 200}};
    EXPECT_EQ(metadata, chosen);
    EXPECT_EQ(platform::UserDefaults::standard().value("QMOggSettings").toMap(), chosen);
}

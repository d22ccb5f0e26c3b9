#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Codec.h"
#include "tests/support/Hands.h"

#include <QComboBox>
#include <QSlider>
#include <QSpinBox>
#include <QTimer>
#include <cmath>
#include <gmock/gmock.h>
#include <random>

using platform::Result;
using testing::HasSubstr;
using testing::Not;

namespace {

class OggTest : public CodecTest {
protected:
    void makeSound(const QString &path, const QStringList &options, const QStringList &effects) {
        outputOf("sox", QStringList{"-V1", "-n", "-b", "16"} + options + QStringList{wave} + effects);
        outputOf("oggenc", {"-Q", "-o", path, wave});
    }
    /// Its samples, a list for each channel.
    std::vector<std::vector<float>> opened(const QString &path) {
        const Result<Tracks> tracks = open(path);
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

    const QString wave = folder.filePath("sound.wav"), ogg = folder.filePath("sound.ogg"),
                  again = folder.filePath("again.ogg");
};

/// How often a tone swings in a stretch, which is as long as a second.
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
    outputOf("sox", {"-V1", "-n", "-c", "2", "-r", "44100", wave, "synth", "0.001", "square", "900", "pad",
                     "1", "1.2"});
    const struct {
        int type, value;
        const char *shown;
    } cases[] = {{2, 8, "Nominal bitrate: 224"},
                 {2, 2, "Nominal bitrate: 80"},
                 {1, 160, "Nominal bitrate: 160"},
                 {0, 96, "Nominal bitrate: 96"}};
    for (const auto &[type, value, shown] : cases) {
        SCOPED_TRACE(shown);
        convert(wave, ogg, {{"QMOggencodingtype", type}, {"QMOggquality", value}, {"QMBitrate", value}});
        const std::string info = outputOf("ogginfo", {ogg}).toStdString();
        EXPECT_THAT(info, HasSubstr(shown));
        EXPECT_THAT(info, Not(HasSubstr("WARNING")));
        const std::vector<float> left = opened(ogg).front();
        ASSERT_EQ(left.size(), size_t(2.201 * 44100));
        const auto loudest = std::ranges::max_element(left, {}, [](float s) { return std::abs(s); });
        EXPECT_NEAR(double(loudest - left.begin()), 44122, 44);
    }
}

TEST_F(OggTest, KeepsTags) {
    makeSound(ogg, {}, {"synth", "0.1", "sine"});
    ASSERT_TRUE(platform::writeFile(
        folder.filePath("tags"), "title=Τίτλος\nARTIST=日本語 🎵\nYEAR=1999\nCOMPOSER=Anna\nMOOD=gay\nBPM="));
    outputOf("vorbiscomment", {"-R", "-w", "-c", folder.filePath("tags"), ogg});
    convert(ogg, again);
    EXPECT_EQ(metadata["QMComposer"], "Anna");
    EXPECT_EQ(outputOf("vorbiscomment", {"-R", "-l", again}).toStdString(),
              "CREATOR=Velmora Pro\nTITLE=Τίτλος\nARTIST=日本語 🎵\nDATE=1999\nCOMPOSER=Anna\nMOOD=gay\n");
}

TEST_F(OggTest, ReadsFilesBehindEachOtherAsOneSound) {
    const QString second = folder.filePath("second.ogg");
    makeSound(ogg, {"-r", "44100", "-c", "2"}, {"synth", "2", "sine", "1000"});
    makeSound(second, {"-r", "16000", "-c", "1"}, {"synth", "2", "sine", "500"});
    const QByteArray stereo = platform::readFile(ogg).value(), mono = platform::readFile(second).value();
    ASSERT_TRUE(platform::writeFile(ogg, stereo + mono + stereo));
    const auto channels = opened(ogg);
    ASSERT_EQ(channels.size(), 2);
    for (const std::vector<float> &channel : channels) {
        EXPECT_EQ(channel.size(), 6 * 44100);
        EXPECT_NEAR(pitchOf(channel, 22050), 1000, 1);
        EXPECT_NEAR(pitchOf(channel, 2 * 44100 + 22050), 500, 1);
        EXPECT_NEAR(pitchOf(channel, 4 * 44100 + 22050), 1000, 1);
    }
    ASSERT_TRUE(platform::writeFile(ogg, mono + stereo));
    EXPECT_EQ(opened(ogg).size(), 1);
}

TEST_F(OggTest, MixesFurtherChannelsIntoStereo) {
    outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i",
                        "aevalsrc=0|0|sin(t*3000)|0|0.5*sin(t*900)|0:d=1:c=5.1", "-c:a", "libvorbis", ogg});
    const auto channels = opened(ogg);
    ASSERT_EQ(channels.size(), 2);
    EXPECT_GT(levelOf(channels[1]), 0.2) << "the centre is heard on both sides";
    EXPECT_GT(levelOf(channels[0]), 1.05 * levelOf(channels[1])) << "what is behind on the left on one";
}

TEST_F(OggTest, OpensWhatIsLeftOfADamagedFile) {
    makeSound(ogg, {"-c", "2", "-r", "44100"}, {"synth", "2", "noise"});
    const QByteArray whole = platform::readFile(ogg).value();
    const auto lengthOf = [&](const QByteArray &bytes) {
        EXPECT_TRUE(platform::writeFile(again, bytes));
        const Result<Tracks> tracks = open(again);
        return tracks ? tracks->front()->sound()->length() : -1;
    };
    EXPECT_GT(lengthOf(whole.left(whole.size() / 2)), 15000);
    EXPECT_EQ(lengthOf(whole.left(100)), -1);
    EXPECT_EQ(lengthOf({}), -1);
    std::mt19937 random;
    for (int i = 0; i < 30; i++) {
        QByteArray bytes = whole;
        for (int fault = 0; fault <= i; fault++)
            bytes[qsizetype(random() % size_t(i % 2 ? 200 : bytes.size()))] = char(random());
        EXPECT_LE(lengthOf(bytes), 2 * 44100);
    }
}

TEST_F(OggTest, AsksForABitRateOnlyWhereItCounts) {
    QVariantMap settings;
    QTimer::singleShot(0, [] {
        QWidget *dialog = QApplication::activeModalWidget();
        auto *type = dialog->findChild<QComboBox *>("type");
        auto *quality = dialog->findChild<QSlider *>("quality");
        auto *bitRate = dialog->findChild<QSpinBox *>("bitrate");
        EXPECT_EQ(quality->value(), 8);
        EXPECT_TRUE(quality->isEnabled() && !bitRate->isEnabled());
        QTest::keyClick(type, Qt::Key_Up);
        EXPECT_TRUE(!quality->isEnabled() && bitRate->isEnabled());
        ::type(bitRate, "200");
        click(dialog, "OK");
    });
    EXPECT_TRUE(formatOf(ogg)->settingsForMetadata(settings));
    const QVariantMap chosen = {{"QMOggencodingtype", 1}, {"QMOggquality", 8}, {"QMBitrate", 200}};
    EXPECT_EQ(settings, chosen);
    EXPECT_EQ(platform::UserDefaults::standard().value("QMOggSettings").toMap(), chosen);
}

#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/CodecTest.h"

#include <QComboBox>
#include <QImage>

using platform::Result;
using testing::HasSubstr;

namespace {

class QMOpusFormatTest : public CodecTest {
protected:
    QMOpusFormatTest() : CodecTest("opus") {}

    std::string info() const { return outputOf("opusinfo", {saved}).toStdString(); }
};

} // namespace

TEST_F(QMOpusFormatTest, KeepsLengthAndPosition) {
    for (const auto &[rate, channels] : {std::pair(44100, 2), {48000, 1}, {22050, 2}, {96000, 2}}) {
        SCOPED_TRACE(rate);
        QMSoundData data{QMSoundQuality()};
        saveAndOpen(clickSound(rate, channels), data);
        EXPECT_EQ(data.quality(), QMSoundQuality(rate, 4, channels));
        EXPECT_EQ(data.length(), 3 * rate);
        EXPECT_NEAR(double(loudest(data)), rate, 0.0002 * rate);
    }
}

TEST_F(QMOpusFormatTest, WritesAsTheSettingsSay) {
    const struct {
        QVariantMap settings;
        const char *options;
    } cases[] = {
        {{}, "--vbr --bitrate 128"},
        {{{"QMBitrate", 100}}, "--vbr --bitrate 96"},
        {{{"QMBitrate", 105}, {"QMOpusencodingtype", 0}}, "--cvbr --bitrate 112"},
        {{{"QMBitrate", 5}}, "--vbr --bitrate 128"},
        {{{"QMBitrate", "1000"}}, "--vbr --bitrate 320"},
    };
    for (const auto &[settings, options] : cases) {
        metadata = settings;
        ASSERT_TRUE(save({clickSound(48000, 2)}));
        EXPECT_THAT(info(), HasSubstr(std::string("ENCODER_OPTIONS=") + options + '\n'));
    }
    ASSERT_TRUE(open(saved));
    EXPECT_EQ(metadata["QMBitrate"], 320);
}

/// opusenc notes its bit rate only if somebody has chosen it.
TEST_F(QMOpusFormatTest, KnowsTheUsualBitRate) {
    const QString wave = folder.filePath("sound.wav");
    for (const auto &[rate, channels, expected] :
         {std::tuple(48000, 1, 64), {44100, 2, 96}, {24000, 1, 41}, {16000, 2, 49}, {48000, 6, 320}}) {
        SCOPED_TRACE(testing::Message() << rate << " Hz, " << channels);
        outputOf("sox", {"-n", "-r", QString::number(rate), "-c", QString::number(channels), "-b", "16", wave,
                         "synth", "0.1", "pinknoise"});
        outputOf("opusenc", {"--quiet", wave, saved});
        ASSERT_TRUE(open(saved));
        EXPECT_EQ(metadata["QMBitrate"], expected);
    }
}

/// Other programs don't note it, and tones get far more than was asked for, pauses far less.
TEST_F(QMOpusFormatTest, GuessesTheBitRateOfOtherPrograms) {
    const QString tone = "sine=d=3",
                  pauses = "anoisesrc=d=4:a=0.2:seed=1,volume='lt(mod(t,2),0.5)':eval=frame";
    const QString speech = "anoisesrc=d=4:a=0.3:seed=1,lowpass=900,lowpass=900,tremolo=4,adelay=2000";
    for (const auto &[sound, rate, mode] : {std::tuple(tone, 64, "on"),
                                            {pauses, 96, "on"},
                                            {tone, 96, "off"},
                                            {tone, 16, "on"},
                                            {speech, 24, "on"}}) {
        SCOPED_TRACE(testing::Message() << sound.toStdString() << rate << mode);
        outputOf("ffmpeg", {"-v", "error", "-y", "-f", "lavfi", "-i", sound, "-c:a", "libopus", "-vbr", mode,
                            "-b:a", QString("%1k").arg(rate), saved});
        ASSERT_TRUE(open(saved));
        EXPECT_EQ(metadata["QMBitrate"], rate);
    }
}

TEST_F(QMOpusFormatTest, KeepsTags) {
    const QVariantMap tags = {{"QMTitle", "Jürgen = größer"},
                              {"QMArtist", "日本 🎵"},
                              {"QMComment", "Two\nlines"},
                              {"QMISRC", "DE1234567890"},
                              {"QMComposer", "Anna"}};
    metadata = tags;
    QMSoundData data{QMSoundQuality()};
    saveAndOpen(clickSound(48000, 2), data);
    for (auto tag = tags.begin(); tag != tags.end(); ++tag)
        EXPECT_EQ(metadata[tag.key()], tag.value()) << tag.key().toStdString();
    EXPECT_EQ(probed("stream_tags=title,artist"), "Jürgen = größer 日本 🎵");
}

TEST_F(QMOpusFormatTest, ChangesTagsWithoutEncodingAgain) {
    ASSERT_TRUE(save({clickSound(48000, 2)}));
    changeTitle();
    EXPECT_THAT(info(),
                testing::AllOf(HasSubstr("ENCODER_OPTIONS=--vbr"), testing::Not(HasSubstr("WARNING"))));
}

TEST_F(QMOpusFormatTest, ACoverIsNoSound) {
    QImage cover(300, 300, QImage::Format_RGB32);
    std::mt19937 random;
    for (int y = 0; y < cover.height(); y++)
        for (int x = 0; x < cover.width(); x++)
            cover.setPixel(x, y, random() | 0xFF000000);
    const QString picture = folder.filePath("cover.png");
    ASSERT_TRUE(cover.save(picture));
    // Unlike opusenc, ffmpeg doesn't note its settings in the file.
    outputOf("ffmpeg",
             {"-v", "error", "-f", "lavfi", "-i", "anoisesrc=d=3", "-c:a", "libopus", "-b:a", "64k", saved});
    ASSERT_TRUE(open(saved));
    const QVariant before = metadata["QMBitrate"];
    metadata["QMArtwork"] = cover;
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    ASSERT_TRUE(open(saved));
    EXPECT_FALSE(metadata["QMArtwork"].value<QImage>().isNull());
    EXPECT_EQ(metadata["QMBitrate"], before);
}

TEST_F(QMOpusFormatTest, ReadsFilesThatWerePutTogether) {
    ASSERT_TRUE(save({clickSound(48000, 1)}));
    const QByteArray mono = platform::readFile(saved).value();
    ASSERT_TRUE(save({clickSound(44100, 2)}));
    const QByteArray stereo = platform::readFile(saved).value();
    EXPECT_FALSE(missesParts(stereo));
    EXPECT_TRUE(missesParts(stereo.left(stereo.size() / 2)));
    for (const auto &[file, rate] : {std::pair(mono + stereo, 48000), {stereo + mono, 44100}}) {
        ASSERT_TRUE(platform::writeFile(saved, file));
        const Result<Tracks> tracks = open(saved);
        ASSERT_TRUE(tracks);
        const QMSoundData data = tracks->front()->sound()->data();
        EXPECT_EQ(data.quality(), QMSoundQuality(rate, 4, 2));
        EXPECT_NEAR(double(data.length()), 6 * rate, 2);
    }
}

TEST_F(QMOpusFormatTest, ReadsACutFileWhosePositionsBeginBelowZero) {
    ASSERT_TRUE(save({clickSound(48000, 1)}));
    const QString cut = folder.filePath("cut.opus");
    outputOf("ffmpeg", {"-v", "error", "-ss", "1.1", "-i", saved, "-c", "copy", cut});
    const Result<Tracks> tracks = open(cut);
    ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
    EXPECT_NEAR(double(tracks->front()->sound()->length()), 2 * 48000, 1000);

    // Out of WebM, several pages may be below zero.
    const QString film = folder.filePath("film.webm");
    outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "sine=d=8", "-c:a", "libopus", film});
    outputOf("ffmpeg", {"-v", "error", "-y", "-ss", "3.3", "-i", film, "-c", "copy", cut});
    const Result<Tracks> ofFilm = open(cut);
    ASSERT_TRUE(ofFilm) << ofFilm.error().text.toStdString();
    EXPECT_GT(ofFilm->front()->sound()->length(), 4.6 * 48000);
}

TEST_F(QMOpusFormatTest, SeveralDamagedPagesMoveNothing) {
    constexpr int64_t Click = 48000 * 512 / 100; // soon after a damaged page
    std::vector<float> samples(size_t(8 * 48000));
    samples[Click] = 0.9F;
    ASSERT_TRUE(save({trackOf(dataOf(samples, 1, 48000))}));
    QByteArray file = platform::readFile(saved).value();
    qsizetype start = -1;
    for (int page = 0; page < 7; page++) {
        start = file.indexOf("OggS", start + 1);
        if (page == 2 || page == 4 || page == 6) // the first one with sound, and two others
            file[start + 100] = char(~file[start + 100]);
    }
    EXPECT_TRUE(missesParts(file));
    const QMSoundData data = open(saved)->front()->sound()->data();
    EXPECT_EQ(data.length(), 8 * 48000);
    EXPECT_NEAR(double(loudest(data)), double(Click), 5);
}

TEST_F(QMOpusFormatTest, RefusesWhatIsNoOpus) {
    for (const QByteArray &content : {QByteArray(), QByteArray(20'000, 'x')}) {
        ASSERT_TRUE(platform::writeFile(saved, content));
        const Result<Tracks> tracks = open(saved);
        ASSERT_FALSE(tracks);
        EXPECT_EQ(tracks.error().text, "Not an Opus file");
    }
}

TEST_F(QMOpusFormatTest, LetsTheUserChoose) {
    metadata = {{"QMBitrate", 100}};
    editSettings([](QWidget *dialog) {
        EXPECT_EQ(dialog->findChild<QComboBox *>("types")->currentText(), "Variable bit rate");
        auto *bitRates = dialog->findChild<QComboBox *>("bitRates");
        EXPECT_EQ(bitRates->currentText(), "96 kbit/s");
        bitRates->setFocus();
        QTest::keyClick(bitRates, Qt::Key_Home);
    });
    EXPECT_EQ(metadata["QMBitrate"], 8);
    metadata = {}; // a new document begins with the last choice
    editSettings([](QWidget *dialog) {
        EXPECT_EQ(dialog->findChild<QComboBox *>("bitRates")->currentText(), "8 kbit/s");
    });
    platform::UserDefaults::standard().setValue("QMOpusSettings", {});
}

#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/CodecTest.h"

#include <QComboBox>
#include <QImage>
#include <QLineEdit>
#include <random>

using platform::Result;
using testing::HasSubstr;
using testing::Not;

namespace {

class QMMp3FormatTest : public CodecTest {
protected:
    QMMp3FormatTest() : CodecTest("mp3") { platform::UserDefaults::standard().setValue("QMMp3Settings", {}); }

    std::string audio(const QString &path) {
        return outputOf("ffmpeg", {"-v", "error", "-i", path, "-map", "0:a", "-c", "copy", "-f", "md5", "-"})
            .toStdString();
    }
    QMMarkerList::Markers markers() const {
        const auto list = platform::archivedObject<QMMarkerList>(metadata["QMMarkerList"]);
        return list ? list->markers() : QMMarkerList::Markers();
    }
};

QVariant listOf(const QMMarkerList::Markers &markers) {
    return platform::archivedValue(std::make_shared<QMMarkerList>(markers));
}

/// A picture that nothing can make small.
QImage cover(int side) {
    QImage image(side, side, QImage::Format_RGB32);
    std::mt19937 random(3);
    for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++)
            image.setPixel(x, y, 0xFF000000 | uint32_t(random() & 0xFFFFFF));
    return image;
}

} // namespace

TEST_F(QMMp3FormatTest, KeepsLengthAndPosition) {
    for (const auto &[rate, channels] : {std::pair(44100, 2), {48000, 1}, {22050, 2}, {8000, 1}}) {
        SCOPED_TRACE(rate);
        QMSoundData data{QMSoundQuality()};
        saveAndOpen(clickSound(rate, channels), data);
        EXPECT_EQ(data.quality(), QMSoundQuality(rate, 4, channels));
        EXPECT_EQ(data.length(), 3 * rate);
        EXPECT_EQ(loudest(data), rate);
        outputOf("mpg123", {"-q", "-t", saved});
    }
}

TEST_F(QMMp3FormatTest, WritesAsTheSettingsSay) {
    const struct {
        QVariantMap settings;
        const char *entries, *expected;
    } cases[] = {
        {{}, "stream=bit_rate,sample_rate,channels", "44100 2 128000"},
        {{{"QMBitrate", 192}}, "stream=bit_rate", "192000"},
        {{{"QMLamesamplerate", 5}}, "stream=sample_rate", "24000"},
        {{{"QMLamesamplerate", -1}}, "stream=sample_rate", "44100"},
    };
    for (const auto &[settings, entries, expected] : cases) {
        metadata = settings;
        ASSERT_TRUE(save({clickSound(44100, 2)}));
        EXPECT_EQ(probed(entries), expected);
    }

    for (const auto &[type, stereo] : {std::pair(0, true), {1, false}, {2, true}}) {
        metadata = {{"QMLameencodingtype", type}, {"QMJointstereo", stereo}};
        ASSERT_TRUE(save({clickSound(44100, 2)}));
        ASSERT_TRUE(open(saved));
        EXPECT_EQ(metadata["QMLameencodingtype"], type);
        EXPECT_EQ(metadata["QMJointstereo"], stereo);
        EXPECT_GT(metadata["QMBitrate"].toInt(), 8);
    }
}

TEST_F(QMMp3FormatTest, KeepsTagsMarkersAndArtwork) {
    const QMMarkerList::Markers written = {{"Größe", 44100, 2}, {"日本", 88200, 0}};
    const struct {
        const char *version;
        int coverSide; ///< the bigger one doesn't fit where lame keeps room
    } cases[] = {{"id3v2.2", 0}, {"id3v2.3", 20}, {"id3v2.4", 0}, {"id3v2.3", 400}, {"id3v1", 0}};
    for (const auto &[version, side] : cases) {
        SCOPED_TRACE(testing::Message() << version << ' ' << side);
        const QVariantMap tags = {
            {"QMTitle", "Jürgen = größer"}, {"QMArtist", "日本 🎵"},   {"QMTrack", "7"},
            {"QMGenre", "Blues"},           {"QMTagversion", version}, {"QMMarkerList", listOf(written)}};
        metadata = tags;
        if (side)
            metadata["QMArtwork"] = cover(side);
        QMSoundData data{QMSoundQuality()};
        saveAndOpen(clickSound(44100, 2), data);
        EXPECT_EQ(data.length(), 132300);
        writeTagsAnew();
        ASSERT_TRUE(open(saved));
        for (const char *key : {"QMTitle", "QMArtist", "QMTrack", "QMGenre"})
            EXPECT_EQ(metadata[key], tags[key]) << key;
        EXPECT_EQ(markers(), written);
        if (side)
            EXPECT_EQ(metadata["QMArtwork"].value<QImage>(), cover(side));
        EXPECT_EQ(probed("format_tags=title,artist"), "Jürgen = größer 日本 🎵");
        const QString script =
            "import mutagen, sys; tags = mutagen.File(sys.argv[1]).tags; print(tags['TIT2'], tags['TRCK'])";
        EXPECT_EQ(outputOf("/usr/bin/python3", {"-c", script, saved}), "Jürgen = größer 7\n");
    }
}

TEST_F(QMMp3FormatTest, WritesTheOldKindOfTag) {
    metadata = {{"QMTitle", "Jürgen"}, {"QMTrack", "7/12"}, {"QMGenre", "Blues"}, {"QMTagversion", "id3v1"}};
    ASSERT_TRUE(save({clickSound(44100, 1)}));
    const auto listed = [&] { return outputOf("id3v2", {"-l", saved}).toStdString(); };
    EXPECT_THAT(listed(), AllOf(HasSubstr("id3v1 tag"), Not(HasSubstr("id3v2 tag")), HasSubstr("Track: 7"),
                                HasSubstr("Genre: Blues (0)")));

    ASSERT_TRUE(open(saved));
    EXPECT_EQ(metadata["QMTitle"], "Jürgen");
    EXPECT_EQ(metadata["QMTrack"], "7");
    EXPECT_EQ(metadata["QMGenre"], "Blues");
    EXPECT_EQ(metadata["QMTagversion"], "id3v1");

    const QString longTitle = "A title that is longer than there is room for";
    metadata = {{"QMTitle", longTitle}, {"QMArtist", "Somebody"}, {"QMTagversion", "id3v1"}};
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    EXPECT_THAT(listed(), AllOf(HasSubstr("A title that is longer than th"), HasSubstr("Track: 0"),
                                HasSubstr("Unknown (255)")));
    EXPECT_EQ((*format->metadataForFile(saved))["QMArtist"], "Somebody");

    metadata["QMTagversion"] = "id3v2.3"; // both: the long title is whole in the new one
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    EXPECT_THAT(listed(), AllOf(HasSubstr("id3v1 tag"), HasSubstr(longTitle.toStdString())));
    EXPECT_EQ((*format->metadataForFile(saved))["QMTitle"], longTitle);
}

TEST_F(QMMp3FormatTest, ChangesTagsWithoutTouchingTheAudio) {
    ASSERT_TRUE(save({clickSound(44100, 2)}));
    const std::string before = audio(saved);
    const QString copy = folder.filePath("copy.mp3");
    const QVariantMap tags = {{"QMTitle", "Neuer Titel"}, {"QMArtwork", cover(300)}};
    ASSERT_TRUE(format->setMetadata(tags, saved, copy, *task));
    EXPECT_EQ(audio(copy), before);
    EXPECT_EQ((*format->metadataForFile(copy))["QMTitle"], "Neuer Titel");
    EXPECT_THAT(outputOf("id3v2", {"-l", copy}).toStdString(), HasSubstr("No ID3v1 tag"));

    for (const char *version : {"id3v1", "id3v2.4"}) { // which the file had none of
        ASSERT_TRUE(
            format->setMetadata({{"QMTitle", "Title"}, {"QMTagversion", version}}, copy, copy, *task));
        EXPECT_EQ(audio(copy), before);
        EXPECT_EQ((*format->metadataForFile(copy))["QMTitle"], "Title");
    }

    task->cancel();
    const QByteArray whole = platform::readFile(copy).value();
    EXPECT_TRUE(format->setMetadata(tags, copy, copy, *task).error().isCancelled());
    EXPECT_TRUE(platform::readFile(copy) == whole);
}

TEST_F(QMMp3FormatTest, MovesMarkersWithTheRate) {
    metadata = {{"QMLamesamplerate", 8}, {"QMMarkerList", listOf({{"A", 44100, 0}})}};
    QMSoundData data{QMSoundQuality()};
    saveAndOpen(clickSound(44100, 2), data);
    EXPECT_EQ(data.quality().rate(), 48000);
    const QMMarkerList::Markers moved = {{"A", 48000, 0}};
    EXPECT_EQ(markers(), moved);
    writeTagsAnew();
    ASSERT_TRUE(open(saved));
    EXPECT_EQ(markers(), moved);
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task)); // as when the document is saved
    ASSERT_TRUE(open(saved));
    EXPECT_EQ(markers(), moved);
}

TEST_F(QMMp3FormatTest, TakesArgumentsFromTheUserOnly) {
    const QVariantMap own = {{"QMHaslamearguments", true}, {"QMLamearguments", " --resample  32 "}};
    metadata = own;
    ASSERT_TRUE(save({clickSound(44100, 2)}));
    EXPECT_EQ(probed("stream=sample_rate"), "44100");

    platform::UserDefaults::standard().setValue("QMMp3Settings", own);
    metadata = {{"QMLamearguments", "--resample 8"}, {"QMHaslamearguments", false}};
    ASSERT_TRUE(save({clickSound(44100, 2)}));
    EXPECT_EQ(probed("stream=sample_rate"), "32000");
}

TEST_F(QMMp3FormatTest, KeepsTheOldFileWhenLameFails) {
    ASSERT_TRUE(platform::writeFile(saved, "old"));
    const QByteArray path = qgetenv("PATH");
    const QString lame = folder.filePath("lame");
    ASSERT_TRUE(platform::writeFile(lame, "#!/bin/sh\n"
                                          "for last; do :; done\n"
                                          "head -c 100000 > \"$last\"\n"
                                          "echo This is too much >&2\n"
                                          "exit 3\n"));
    ASSERT_TRUE(QFile::setPermissions(lame, QFile::ReadOwner | QFile::ExeOwner));
    qputenv("PATH", folder.path().toUtf8() + ':' + path);
    const Result<> written = save({clickSound(44100, 2)});
    qputenv("PATH", "/missing");
    const Result<> missing = save({clickSound(44100, 2)});
    qputenv("PATH", path);

    ASSERT_FALSE(written);
    EXPECT_THAT(written.error().text.toStdString(), AllOf(HasSubstr("3"), HasSubstr("This is too much")));
    ASSERT_FALSE(missing);
    EXPECT_EQ(missing.error().text, "The tool lame was not found.");
    EXPECT_EQ(*platform::readFile(saved), "old");
    EXPECT_EQ(files().size(), 1);
}

TEST_F(QMMp3FormatTest, ReadsFilesThatWerePutTogether) {
    ASSERT_TRUE(save({clickSound(48000, 1)}));
    const QByteArray mono = platform::readFile(saved).value();
    ASSERT_TRUE(save({clickSound(44100, 2)}));
    const QByteArray stereo = platform::readFile(saved).value();

    ASSERT_TRUE(platform::writeFile(saved, mono + QByteArray(5000, 'x') + stereo));
    const Result<Tracks> tracks = open(saved);
    ASSERT_TRUE(tracks);
    const QMSoundData data = tracks->front()->sound()->data();
    EXPECT_EQ(data.quality(), QMSoundQuality(48000, 4, 1));
    EXPECT_NEAR(double(data.length()) / 48000, 6, 0.2);
}

TEST_F(QMMp3FormatTest, RefusesWhatIsNoMp3) {
    for (const QByteArray &content :
         {QByteArray(), QByteArray(200'000, 'x'), QByteArray("ID3\3\0\0\x7F\x7F\x7F\x7F", 10)}) {
        ASSERT_TRUE(platform::writeFile(saved, content));
        const Result<Tracks> tracks = open(saved);
        ASSERT_FALSE(tracks);
        EXPECT_THAT(tracks.error().text.toStdString(), HasSubstr("not a valid MPEG file"));
    }
}

TEST_F(QMMp3FormatTest, LetsTheUserChoose) {
    metadata = {{"QMTitle", "Title"}, {"QMBitrate", 170}, {"QMLamearguments", "--from-a-file"}};
    editSettings([](QWidget *dialog) {
        auto *types = dialog->findChild<QComboBox *>("types");
        const auto *bitRates = dialog->findChild<QComboBox *>("bitRates");
        const auto *qualities = dialog->findChild<QComboBox *>("qualities");
        EXPECT_EQ(bitRates->currentText(), "160 kbit/s");
        EXPECT_EQ(dialog->findChild<QLineEdit *>("arguments")->text(), "");
        EXPECT_TRUE(bitRates->isEnabled() && !qualities->isEnabled());
        types->setFocus();
        QTest::keyClick(types, Qt::Key_End);
        EXPECT_TRUE(!bitRates->isEnabled() && qualities->isEnabled());
    });
    EXPECT_EQ(metadata["QMLameencodingtype"], 2);
    EXPECT_EQ(metadata["QMTitle"], "Title");

    metadata = {}; // the next document begins with what was chosen
    editSettings(
        [](QWidget *dialog) { EXPECT_EQ(dialog->findChild<QComboBox *>("types")->currentIndex(), 2); });
}

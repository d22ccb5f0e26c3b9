#include "framework/base/CFile.h"
#include "framework/formats/Cid3Header.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMid3Converter.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/CodecTest.h"

#include <QComboBox>
#include <QImage>
#include <QLineEdit>
#include <cmath>
#include <map>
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

/// Returns a picture of noise, which can't be compressed.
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
        int coverSide; ///< the larger cover needs more room than lame keeps for tags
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
    metadata = {{"QMTitle", "Jürgen"}, {"QMTrack", "7"}, {"QMGenre", "Blues"}, {"QMTagversion", "id3v1"}};
    ASSERT_TRUE(save({clickSound(44100, 1)}));
    const auto listed = [&] { return outputOf("id3v2", {"-l", saved}).toStdString(); };
    EXPECT_THAT(listed(), AllOf(HasSubstr("id3v1 tag"), Not(HasSubstr("id3v2 tag")), HasSubstr("Track: 7"),
                                HasSubstr("Genre: Blues (0)")));

    ASSERT_TRUE(open(saved));
    EXPECT_EQ(metadata["QMTitle"], "Jürgen");
    EXPECT_EQ(metadata["QMTrack"], "7");
    EXPECT_EQ(metadata["QMGenre"], "Blues");
    EXPECT_EQ(metadata["QMTagversion"], "id3v1");

    // Tags that don't fit into the old kind are also written in a new one.
    const QString longTitle = "A title that is longer than there is room for";
    const QVariantMap additions[] = {{{"QMTitle", longTitle}},
                                     {{"QMTitle", "日本"}},
                                     {{"QMComposer", "Somebody"}},
                                     {{"QMArtwork", cover(9)}}};
    const QVariantMap old = metadata;
    for (const QVariantMap &addition : additions) {
        metadata = old;
        metadata.insert(addition);
        ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
        EXPECT_THAT(listed(), AllOf(HasSubstr("id3v1 tag"), HasSubstr("id3v2 tag"), HasSubstr("Track: 7")));
        const QVariantMap told = *format->metadataForFile(saved);
        for (const QString &key : addition.keys())
            EXPECT_EQ(told[key], addition[key]) << key.toStdString();
    }
    ASSERT_TRUE(format->setMetadata(old, saved, saved, *task));
    EXPECT_THAT(listed(), Not(HasSubstr("id3v2 tag")));
}

namespace {

/// Adds all sorts of frames to a file, and an old tag.
const char Foreign[] = R"(
import mutagen.id3 as m, sys
path, version = sys.argv[1], int(sys.argv[2])
tags = m.ID3()
text = 3 if version == 4 else 1
picture = bytes.fromhex('89504e470d0a1a0a0000000d4948445200000001000000010802000000907753de0000000c49444154'
                        '789c63105030000000a4006134667d720000000049454e44ae426082')
chapter = lambda number, start, end, name: m.CHAP(element_id='c%d' % number, start_time=start, end_time=end,
    start_offset=9, end_offset=99, sub_frames=[m.TIT2(text, text=name), m.APIC(text, 'image/png', 0, 'x', picture)])
for frame in [
        m.TIT2(text, text='Old'), m.TPE1(text, text=['Anna', 'Bert', 'Carl']), m.TCON(text, text=['Rock', 'Own']),
        m.TENC(text, text='Somebody'), m.TLEN(0, text='3000'), m.COMM(text, 'deu', '', 'Hübsch'),
        m.COMM(0, 'eng', 'iTunSMPB', ' 00000000 00000210'), m.USLT(text, 'deu', '', 'La la'),
        m.TXXX(text, 'REPLAYGAIN_TRACK_GAIN', '-3 dB'), m.TXXX(text, 'MOOD', 'calm'), m.POPM('a@b', 200, 7),
        m.UFID('http://a.b', b'123'), m.PRIV('Other', b'\0\1'), m.WXXX(text, 'Shop', 'http://c.d'),
        m.APIC(text, 'image/png', 4, 'Back', picture + bytes(500)), m.APIC(text, 'image/png', 3, 'Front', picture),
        m.CTOC(element_id='t', flags=3, child_element_ids=['c1', 'c2'], sub_frames=[m.TIT2(text, text='All')]),
        chapter(1, 500, 1500, 'One'), chapter(2, 1500, 2000, 'Zwei Ø')]:
    tags.add(frame)
tags.save(path, v1=2, v2_version=version)
)";

/// Returns the frames of the ID3v2 tag without the title and the editor's own frame.
std::multimap<std::string, QByteArray> framesOf(const QString &path) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    Cid3Header tag;
    EXPECT_TRUE(tag.ParseFromStream(file));
    std::multimap<std::string, QByteArray> frames;
    for (const Cid3Tag &frame : tag.tags) {
        const std::array<char, 4> id = platform::lettersOf(frame.id);
        if (frame.id != platform::fourChars("TIT2") && !frame.data.startsWith("Velmora II"))
            frames.emplace(std::string(id.data(), id.size()), frame.data);
    }
    return frames;
}

} // namespace

TEST_F(QMMp3FormatTest, ChangesNothingButTheTitle) {
    for (const char *version : {"3", "4"}) {
        SCOPED_TRACE(version);
        metadata = {};
        ASSERT_TRUE(save({clickSound(44100, 2)}));
        outputOf("/usr/bin/python3", {"-c", Foreign, saved, version});
        const std::string sound = audio(saved);
        const auto before = framesOf(saved);
        const QByteArray oldTag = platform::readFile(saved)->right(128);

        ASSERT_TRUE(open(saved));
        EXPECT_EQ(metadata["QMTitle"], "Old");
        EXPECT_EQ(metadata["QMArtist"], version[0] == '4' ? "Anna; Bert; Carl" : "Anna/Bert/Carl");
        EXPECT_EQ(metadata["QMLyrics"], "La la");
        const QMMarkerList::Markers chapters = {{"One", 22050}, {"Zwei Ø", 66150}};
        EXPECT_EQ(markers(), chapters);
        metadata["QMTitle"] = "New";
        ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
        EXPECT_EQ(audio(saved), sound);
        EXPECT_EQ(framesOf(saved), before);
        EXPECT_EQ(platform::readFile(saved)->right(128),
                  QByteArray(oldTag).replace(3, 30, QByteArray("New").leftJustified(30)));
        EXPECT_EQ((*format->metadataForFile(saved))["QMTitle"], "New");

        // A new sound loses the frames that described the old one, but keeps all others.
        ASSERT_TRUE(save({clickSound(44100, 2)}));
        const auto after = framesOf(saved);
        for (const auto &[id, data] : before) {
            const QByteArray text = QByteArray(data).replace('\0', "");
            const bool wasAboutSound = id == "TLEN" || id == "TENC" || text.contains("iTunSMPB") ||
                                       text.contains("REPLAYGAIN") || id == "CHAP" || id == "CTOC";
            const auto [first, last] = after.equal_range(id);
            EXPECT_EQ(std::any_of(first, last, [&](const auto &frame) { return frame.second == data; }),
                      !wasAboutSound)
                << id << ' ' << text.left(100).toStdString();
        }
        EXPECT_EQ(after.count("CHAP"), 2);
        EXPECT_TRUE(after.find("CTOC")->second.contains("TIT2")) << "the title of all chapters";
        EXPECT_TRUE(after.find("CHAP")->second.contains("image/png"));
        EXPECT_TRUE(platform::readFile(saved)->right(128).startsWith("TAGNew"));
        ASSERT_TRUE(open(saved));
        EXPECT_EQ(markers(), chapters);
    }
}

TEST_F(QMMp3FormatTest, KeepsAllThatTheUserCanFillIn) {
    for (const char *version : {"id3v1", "id3v2.2", "id3v2.3", "id3v2.4"}) {
        SCOPED_TRACE(version);
        QVariantMap tags = {{"QMArtwork", cover(20)}};
        for (const QString &key : QMid3Converter::textKeys())
            tags[key] = "Größe " + key;
        tags["QMYear"] = "2021";
        tags["QMTrack"] = "3/12";
        const QMMarkerList::Markers written = {{"A", 1234, 1}, {"B", 99999, 2}};
        metadata = tags;
        metadata["QMArtist"] = "Anna; Bert; Carl";
        metadata["QMMarkerList"] = listOf(written);
        metadata["QMTagversion"] = version;
        ASSERT_TRUE(save({clickSound(44100, 2)}));
        ASSERT_TRUE(open(saved));
        tags["QMArtist"] = version == std::string("id3v2.4") ? "Anna; Bert; Carl" : "Anna/Bert/Carl";
        for (const QString &key : tags.keys())
            EXPECT_EQ(metadata[key], tags[key]) << key.toStdString();
        EXPECT_EQ(markers(), written);
        if (version != std::string("id3v2.2"))
            EXPECT_EQ(
                outputOf("ffprobe", {"-v", "error", "-show_chapters", "-of", "csv=p=0", saved}).toStdString(),
                "0,1/1000,28,0.028000,2268,2.268000,A\n1,1/1000,2268,2.268000,3030,3.030000,B\n");
    }
}

TEST_F(QMMp3FormatTest, EncodesAsGoodAsBefore) {
    const QString original = folder.filePath("noise.wav");
    outputOf("sox", {"-R", "-n", "-r", "44100", "-b", "16", original, "synth", "4", "pinknoise", "pinknoise",
                     "gain", "-3"});
    const QStringList options[] = {{"-V0"},
                                   {"-V2"},
                                   {"-V7"},
                                   {"-V9"},
                                   {"-V0", "-t"},
                                   {"-b", "64"},
                                   {"-b", "320"},
                                   {"--abr", "170"},
                                   {"-m", "m", "-V0"},
                                   {"--resample", "22.05"}};
    for (const QStringList &option : options) {
        SCOPED_TRACE(option.join(' ').toStdString());
        outputOf("lame", QStringList{"--quiet"} + option + QStringList{original, saved});
        const std::string before = probed("stream=sample_rate,channels");
        const qint64 size = QFileInfo(saved).size();
        const platform::Result<Tracks> tracks = open(saved);
        ASSERT_TRUE(tracks);
        ASSERT_TRUE(save(*tracks));
        EXPECT_EQ(probed("stream=sample_rate,channels"), before);
        EXPECT_NEAR(double(QFileInfo(saved).size()) / double(size), 1, 0.1);
    }
}

TEST_F(QMMp3FormatTest, SettingsStayWhateverOftenItIsSaved) {
    enum { Constant, Average, Variable };
    const struct {
        QStringList encoder;
        int type, setting; ///< a bit rate or a quality; 0: the first save may estimate it
    } cases[] = {
        {{"lame", "--quiet", "-b", "320"}, Constant, 320},
        {{"lame", "--quiet", "-b", "32", "-m", "m", "--resample", "16"}, Constant, 32},
        {{"lame", "--quiet", "--abr", "128"}, Average, 128},
        {{"lame", "--quiet", "--abr", "300"}, Average, 300},
        {{"lame", "--quiet", "-V", "3"}, Variable, 3},
        {{"ffmpeg", "-v", "error", "-y", "-i", "-b:a", "320k"}, Constant, 320},
        {{"ffmpeg", "-v", "error", "-y", "-i", "-b:a", "96k", "-ac", "1"}, Constant, 96},
        {{"ffmpeg", "-v", "error", "-y", "-i", "-q:a", "4"}, Average, 0},
    };
    const QString wave = folder.filePath("pauses.wav");
    outputOf("sox", {"-R", "-n", "-r", "44100", "-b", "16", "-c", "2", wave, "synth", "1.5", "pinknoise",
                     "pad", "0", "1.5"});
    for (const auto &[encoder, type, setting] : cases) {
        SCOPED_TRACE(encoder.join(' ').toStdString());
        QStringList arguments = encoder.mid(1);
        arguments.insert(encoder[0] == "lame" ? arguments.size() : 4, wave);
        outputOf(encoder[0], arguments + QStringList{saved});
        const char *key = type == Variable ? "QMVbrquality" : "QMBitrate";
        int64_t length = 0;
        int expected = setting;
        for (int round = 0; round < 3; round++) {
            const platform::Result<Tracks> tracks = open(saved);
            ASSERT_TRUE(tracks);
            expected = expected ? expected : metadata[key].toInt();
            EXPECT_EQ(metadata["QMLameencodingtype"], type);
            EXPECT_EQ(metadata[key], expected);
            if (round > 1)
                EXPECT_EQ(tracks->front()->sound()->length(), length);
            length = tracks->front()->sound()->length();
            // The size of a cover must not count as sound.
            metadata["QMArtwork"] = cover(round ? 100 : 0);
            ASSERT_TRUE(save(*tracks));
        }
    }
}

TEST_F(QMMp3FormatTest, KnowsTheTagBehindTheSound) {
    metadata = {{"QMTagversion", "id3v1"}, {"QMTitle", "Old"}};
    ASSERT_TRUE(save({clickSound(44100, 2)}));
    const QString write = "import mutagen.apev2, sys\n"
                          "tags = mutagen.apev2.APEv2()\n"
                          "tags['Title'], tags['Artist'] = 'Old', ['Anna', 'Bert']\n"
                          "tags['Catalog'], tags['MP3GAIN_MINMAX'] = '17', '1,2'\n"
                          "tags.save(sys.argv[1])";
    const QString list = "import mutagen.apev2, sys\n"
                         "for key, value in sorted(mutagen.apev2.APEv2(sys.argv[1]).items()):\n"
                         "    print(key, list(value))";
    const auto listed = [&] { return outputOf("/usr/bin/python3", {"-c", list, saved}).toStdString(); };
    outputOf("/usr/bin/python3", {"-c", write, saved});
    const std::string sound = audio(saved);

    const auto reader = format->reader();
    metadata.clear();
    const platform::Result<Tracks> tracks = reader->readSoundFromFile(saved, metadata, *task);
    ASSERT_TRUE(tracks);
    EXPECT_FALSE(reader->missesParts());
    EXPECT_EQ(tracks->front()->sound()->length(), 3 * 44100);
    EXPECT_EQ(metadata["QMArtist"], "Anna; Bert");
    metadata["QMTitle"] = "New";
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    EXPECT_EQ(audio(saved), sound);
    EXPECT_EQ(listed(), "Artist ['Anna', 'Bert']\nCatalog ['17']\nMP3GAIN_MINMAX ['1,2']\nTitle ['New']\n");

    ASSERT_TRUE(open(saved));
    metadata["QMArtist"] = "Carl";
    ASSERT_TRUE(save(*tracks));
    EXPECT_EQ(listed(), "Artist ['Carl']\nCatalog ['17']\nTitle ['New']\n");
    EXPECT_EQ(open(saved)->front()->sound()->length(), 3 * 44100);
    removeOwnTexts(metadata, {"CATALOG"}); // as in a part of the sound
    ASSERT_TRUE(save(*tracks));
    EXPECT_EQ(listed(), "Artist ['Carl']\nTitle ['New']\n");
}

TEST_F(QMMp3FormatTest, KeepsTheLevel) {
    for (const auto &[rate, settings] :
         {std::pair(44100, QVariantMap()), {44100, {{"QMBitrate", 192}}}, {384000, {}}, {192000, {}}}) {
        SCOPED_TRACE(rate);
        std::vector<float> sine(size_t(2 * rate));
        for (size_t i = 0; i < sine.size(); i++)
            sine[i] = float(std::sin(double(i / 2) * 2 * M_PI * 500 / rate) / 2);
        QMSoundData data = dataOf(sine, 2, rate);
        metadata = settings;
        for (int generation = 0; generation < 3; generation++)
            saveAndOpen(trackOf(data), data);
        EXPECT_NEAR(double(data.length()) / data.quality().rate(), 1, 0.001);
        std::vector<float> samples(size_t(data.length() * 2));
        data.read(samples.data(), 0, data.length());
        double power = 0;
        for (const float sample : samples)
            power += sample * sample;
        EXPECT_NEAR(std::sqrt(2 * power / double(samples.size())), 0.5, 0.005);
    }
}

TEST_F(QMMp3FormatTest, FillsHolesWithSilence) {
    for (const int type : {0, 2}) {
        SCOPED_TRACE(type);
        std::vector<float> samples(size_t(10 * 44100));
        std::mt19937 random(1);
        for (float &sample : samples)
            sample = float(random() % 1000) / 10000;
        samples[9 * 44100] = 0.9F;
        metadata = {{"QMLameencodingtype", type}};
        ASSERT_TRUE(save({trackOf(dataOf(samples))}));
        const QByteArray whole = platform::readFile(saved).value();
        QByteArray damaged = whole, shorter = whole, longer = whole, inserted(20'000, '\0');
        for (qsizetype i = whole.size() / 3; i < whole.size() / 2; i++)
            damaged[i] = char(random());
        shorter.remove(whole.size() / 3, 7001);
        std::ranges::generate(inserted, [&] { return char(random()); });
        longer.insert(whole.size() / 3, inserted);
        for (const QByteArray &file : {damaged, shorter, longer}) {
            ASSERT_TRUE(platform::writeFile(saved, file));
            const auto reader = format->reader();
            const platform::Result<Tracks> tracks = reader->readSoundFromFile(saved, metadata, *task);
            ASSERT_TRUE(tracks);
            EXPECT_TRUE(reader->missesParts());
            EXPECT_EQ(tracks->front()->sound()->length(), 10 * 44100);
            EXPECT_NEAR(double(loudest(tracks->front()->sound()->data())), 9 * 44100, 1);
        }

        // lame's number of frames includes those that are missing at the end, but none of a second file.
        const qsizetype rest = whole.size() / 20;
        for (const QByteArray &file : {damaged.chopped(rest), damaged.chopped(rest) + QByteArray(rest, '\0'),
                                       damaged + whole.left(whole.size() / 2)}) {
            EXPECT_TRUE(missesParts(file));
            EXPECT_NEAR(double(loudest(open(saved)->front()->sound()->data())) / 44100, 9, 0.06);
        }
    }
}

TEST_F(QMMp3FormatTest, KnowsWhenItsEndIsMissing) {
    constexpr qsizetype FrameBytes = 384;
    const QString wave = folder.filePath("sound.wav");
    outputOf("sox", {"-V1", "-n", "-r", "48000", "-b", "16", wave, "synth", "5", "sine"});
    outputOf("lame", {"--quiet", "-b", "128", wave, saved});
    const QByteArray whole = platform::readFile(saved).value();
    EXPECT_FALSE(missesParts(whole));
    EXPECT_TRUE(missesParts(whole.left(100 * FrameBytes + 100)));
    EXPECT_TRUE(missesParts(whole.left(100 * FrameBytes).leftJustified(whole.size(), '\0')));
    EXPECT_FALSE(missesParts(whole.left(100 * FrameBytes))) << "as programs cut that keep the header";
    EXPECT_FALSE(missesParts(whole.left(100 * FrameBytes + 250) + whole)) << "as advertisements are inserted";
    EXPECT_FALSE(missesParts(whole + "LYRICSBEGINLYR00002la000018LYRICS200" + whole))
        << "as songs are joined";
}

TEST_F(QMMp3FormatTest, BearsDamagedFiles) {
    for (const int type : {0, 2}) {
        metadata = {
            {"QMLameencodingtype", type}, {"QMTitle", "Title"}, {"QMMarkerList", listOf({{"A", 9, 0}})}};
        ASSERT_TRUE(save({clickSound(44100, 2)}));
        bearsDamage(platform::readFile(saved).value(), 2 * 132300);
    }
}

TEST_F(QMMp3FormatTest, KnowsItsFiles) {
    const auto opener = [&](const QString &name, const QByteArray &content) {
        const QString path = folder.filePath(name);
        EXPECT_TRUE(platform::writeFile(path, content));
        const auto found = QMSoundFormatManager::sharedInstance().formatForFile(path);
        return found ? found->defaultExtension() : "none";
    };
    metadata = {{"QMArtwork", cover(90)}};
    ASSERT_TRUE(save({clickSound(44100, 2)}));
    const QByteArray whole = platform::readFile(saved).value();
    const qsizetype sound = whole.indexOf("Info") - 36;
    for (const char *name : {"a", "a.wav", "a.flac", "a.xyz"}) {
        EXPECT_EQ(opener(name, whole), "mp3");
        EXPECT_EQ(opener(name, whole.mid(sound)), "mp3");
    }
    EXPECT_EQ(opener("a.flac", whole.left(sound) + "fLaC" + QByteArray(99, '\0')), "flac");
    EXPECT_EQ(opener("a", whole.mid(sound, 100)), "none");
    EXPECT_EQ(opener("a", QByteArray(9000, '\xFF')), "none");
}

TEST_F(QMMp3FormatTest, TellsWhenASaveEncodesInAnotherWay) {
    ASSERT_TRUE(save({clickSound(44100, 2)}));
    ASSERT_TRUE(open(saved));
    EXPECT_EQ(partsLost(metadata), QStringList());
    const QString layer2 = folder.filePath("old.mp2");
    outputOf("ffmpeg", {"-v", "error", "-i", saved, "-c:a", "mp2", layer2});
    ASSERT_TRUE(open(layer2));
    EXPECT_EQ(partsLost(metadata).size(), 1);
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

    for (const char *version : {"id3v1", "id3v2.4"}) { // the file had no tags of these versions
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
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task)); // as a save of the document does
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
    EXPECT_EQ(missing.error().text, "The tool lame was not found. Install the package \"lame\".");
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
        EXPECT_FALSE(format->setMetadata({{"QMTitle", "Title"}}, saved, saved, *task));
        EXPECT_EQ(platform::readFile(saved).value(), content);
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

    metadata = {}; // a new document begins with the last choice
    editSettings(
        [](QWidget *dialog) { EXPECT_EQ(dialog->findChild<QComboBox *>("types")->currentIndex(), 2); });
}

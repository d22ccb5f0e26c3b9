/// What FLAC, Vorbis and Opus files must all keep.

#include "framework/formats/MetadataMarkers.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/system/Files.h"
#include "tests/support/CodecTest.h"

#include <QImage>

using platform::Result;

namespace {

class KeepingTest : public CodecTest, public testing::WithParamInterface<const char *> {
protected:
    KeepingTest() : CodecTest(GetParam()) {}

    /// Makes a file with another program.
    void make(const QStringList &sound, const QStringList &settings = {}) {
        outputOf("sox", QStringList{"-V1", "-n", "-R", "-b", "16"} + sound);
        if (isFlac())
            outputOf("flac", QStringList{"-s", "-f", "-o", saved} + settings + QStringList{wave});
        else if (QString(GetParam()) == "ogg")
            outputOf("oggenc", QStringList{"-Q", "-o", saved} + settings + QStringList{wave});
        else
            outputOf("opusenc", QStringList{"--quiet"} + settings + QStringList{wave, saved});
    }
    bool isFlac() const { return QString(GetParam()) == "flac"; }

    /// Runs Python with the file as `file`, and returns the output.
    QByteArray withMutagen(const QString &program) const {
        const QString start = "import sys, base64, hashlib, mutagen\n"
                              "from mutagen.flac import Picture\n"
                              "file = mutagen.File(sys.argv[1])\n";
        return outputOf("/usr/bin/python3", {"-c", start + program, saved});
    }
    /// Returns all comments and pictures in their order.
    QList<QByteArray> tags() const {
        return withMutagen("for name, value in list.__iter__(file.tags): print(name + '=' + value)\n"
                           "for picture in getattr(file, 'pictures', []):\n"
                           "    print('picture', hashlib.md5(picture.write()).hexdigest())")
            .trimmed()
            .split('\n');
    }
    QByteArray encodedSound() const {
        return outputOf("ffmpeg",
                        {"-v", "error", "-i", saved, "-map", "0:a", "-c", "copy", "-f", "md5", "-"});
    }

    const QString wave = folder.filePath("sound.wav");
};

/// Tags as other programs write them: people, chapters, loudness, and a front and a back cover.
const char *const Tagged = R"(
file['TITLE'] = 'Old'
file['artist'] = ['Anna', 'Bert', 'Carl']
file['MOOD'] = ['calm', 'dark']
file['COMMENT'] = 'First; second'
file['REPLAYGAIN_TRACK_GAIN'] = '-3 dB'
file['CREATOR'] = 'Someone'
file['CHAPTER001'] = '00:00:00.500'
file['CHAPTER001NAME'] = 'Verse'
file['CHAPTER001URL'] = 'a'
pictures = []
for kind, data in ((4, b'back'), (3, open(sys.argv[1] + '.png', 'rb').read())):
    picture = Picture()
    picture.type, picture.mime, picture.desc, picture.data = kind, 'image/png', 'Of the disc', data
    pictures.append(picture)
if hasattr(file, 'add_picture'):
    for picture in pictures: file.add_picture(picture)
else:
    file['METADATA_BLOCK_PICTURE'] = [base64.b64encode(picture.write()).decode() for picture in pictures]
file.save()
)";

} // namespace

TEST_P(KeepingTest, ANewTitleChangesNothingElse) {
    make({"-r", "48000", "-c", "6", wave, "synth", "1", "sine", "500"});
    QImage cover(9, 9, QImage::Format_RGB32);
    cover.fill(Qt::red);
    ASSERT_TRUE(cover.save(saved + ".png"));
    withMutagen(Tagged);
    const auto otherBlocks = [this] {
        return isFlac() ? outputOf("metaflac", {"--list", "--except-block-type=VORBIS_COMMENT", saved})
                        : QByteArray();
    };
    const QByteArray sound = encodedSound(), blocks = otherBlocks();
    QList<QByteArray> expected = tags();
    ASSERT_TRUE(expected.removeOne("TITLE=Old"));

    ASSERT_TRUE(open(saved));
    EXPECT_EQ(metadata["QMArtist"], "Anna; Bert; Carl");
    EXPECT_EQ(metadata["QMComment"], "First; second");
    EXPECT_EQ(metadata["QMArtwork"].value<QImage>().size(), cover.size());
    metadata["QMTitle"] = "New";
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    QList<QByteArray> found = tags();
    EXPECT_TRUE(found.removeOne("TITLE=New"));
    EXPECT_EQ(found, expected);
    EXPECT_EQ(encodedSound(), sound);
    EXPECT_EQ(otherBlocks(), blocks);

    ASSERT_TRUE(open(saved));
    const Tracks tracks = *open(saved);
    // Tags that described the old sound are dropped.
    ASSERT_TRUE(save(tracks));
    const QList<QByteArray> rest = tags();
    for (const char *tag :
         {"ARTIST=Bert", "MOOD=calm", "MOOD=dark", "CHAPTER001NAME=Verse", "CHAPTER001URL=a"})
        EXPECT_TRUE(rest.contains(tag)) << tag;
    for (const QByteArray &tag : expected)
        EXPECT_TRUE(!tag.toLower().contains("picture") || rest.contains(tag)) << "a picture is another one";
    for (const QByteArray &tag : rest)
        EXPECT_FALSE(tag.startsWith("REPLAYGAIN") || tag.contains("Someone")) << tag.data();
}

TEST_P(KeepingTest, CueSheetsAmongTheTagsMoveWithTheirSound) {
    make({"-r", "48000", "-c", "2", wave, "synth", "4", "sine"});
    withMutagen(R"(
file['CUESHEET'] = """PERFORMER "Anna"
FILE "disc.wav" WAVE
  TRACK 01 AUDIO
    TITLE "Prelude"
    INDEX 01 00:00:00
  TRACK 02 AUDIO
    TITLE "Fugue"
    ISRC ABCDE1234567
    INDEX 00 00:01:50
    INDEX 01 00:02:00
    INDEX 02 00:03:00
"""
file.save())");
    const auto sheet = [&] { return withMutagen("print(file['CUESHEET'][0])").trimmed().toStdString(); };
    const std::string before = sheet();
    changeTitle();
    EXPECT_EQ(sheet(), before);

    // A second is cut from the start. Its length is no multiple of 1/75 s, the unit of cue sheets.
    for (int round = 0; round < 2; round++) {
        const Tracks tracks = *open(saved);
        QMMarkerList::Markers markers = markersIn(metadata);
        ASSERT_EQ(markers.size(), 2);
        EXPECT_EQ(markers[1].name, "Fugue");
        if (round > 0)
            break;
        markers[0].length -= 48'003;
        markers[1].position -= 48'003;
        metadata["QMMarkerList"] = platform::archivedValue(std::make_shared<QMMarkerList>(markers));
        const QMSoundData sound = tracks.front()->sound()->data();
        ASSERT_TRUE(save({trackOf(sound.part(48'003, sound.length()))}));
        for (const char *part :
             {"PERFORMER \"Anna\"\n", "ISRC ABCDE1234567\n    INDEX 00 00:00:50\n    INDEX 01 "
                                      "00:01:00\n    INDEX 02 00:02:00"})
            EXPECT_THAT(sheet(), testing::HasSubstr(part));
    }
    metadata["QMTitle"] = "New";
    const std::string after = sheet();
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    EXPECT_EQ(sheet(), after);
}

TEST_P(KeepingTest, LinksOfChaptersComeFromMp3Files) {
    const QString song = folder.filePath("song.mp3");
    outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "sine=d=1", song});
    outputOf("/usr/bin/python3", {"-c", R"(
import sys, mutagen.id3 as m
tags = m.ID3(sys.argv[1])
tags.add(m.CHAP(element_id='c', start_time=500, end_time=900,
                sub_frames=[m.TIT2(3, text='One'), m.WXXX(3, desc='Shop', url='http://a.b/c')]))
tags.save())",
                                  song});
    convert(song);
    EXPECT_TRUE(tags().contains("CHAPTER001URL=http://a.b/c"));
}

TEST_P(KeepingTest, AllThatUsersEnterComesBack) {
    metadata = {{"QMTitle", "Τίτλος"},
                {"QMArtist", "Anna; Bert; Carl"},
                {"QMComment", "Two\nlines; one text"},
                {"QMBeats", 120.5F}};
    for (const char *key : {"QMAlbum", "QMAlbumArtist", "QMTrack", "QMYear", "QMGenre", "QMComposer",
                            "QMConductor", "QMProducer", "QMPublisher", "QMCopyright", "QMISRC", "QMGrouping",
                            "QMPodcastURL", "QMDescription", "QMLyrics"})
        metadata[key] = QString("Some ") + key;
    QImage cover(5, 7, QImage::Format_RGB32);
    cover.fill(Qt::blue);
    metadata["QMArtwork"] = cover;
    const QMMarkerList::Markers markers = {
        {"Start", 0, 0}, {"Verse", 12'345, 0}, {"Chorus = loud", 100'001, 3}};
    metadata["QMMarkerList"] = platform::archivedValue(std::make_shared<QMMarkerList>(markers));
    const QVariantMap entered = metadata;

    const auto track = clickSound(44100, 2);
    EXPECT_EQ(format->unfaithfulReasons({track}, metadata), QStringList());
    ASSERT_TRUE(save({track}));
    for (const char *key : {"QMDescription", "QMComment"}) { // either of these two may be alone
        ASSERT_TRUE(open(saved));
        for (auto tag = entered.begin(); tag != entered.end(); ++tag)
            if (tag->canConvert<QString>() && metadata.contains(tag.key()))
                EXPECT_EQ(metadata[tag.key()].toString(), tag->toString()) << tag.key().toStdString();
        EXPECT_GE(metadata.size(), entered.size());
        EXPECT_EQ(metadata["QMArtwork"].value<QImage>().convertToFormat(cover.format()), cover);
        const auto found = platform::archivedObject<QMMarkerList>(metadata["QMMarkerList"]);
        ASSERT_TRUE(found);
        EXPECT_EQ(found->markers(), markers);
        metadata = entered;
        metadata.remove(key);
        ASSERT_TRUE(save({track}));
        ASSERT_TRUE(open(saved));
        EXPECT_FALSE(metadata.contains(key)) << key;
        metadata = entered;
        ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    }
    EXPECT_EQ(outputOf("ffprobe", {"-v", "error", "-show_entries", "chapter=start_time:chapter_tags=title",
                                   "-of", "csv=p=0", saved})
                  .trimmed()
                  .toStdString(),
              "0.000000,Start\n0.280000,Verse\n2.268000,Chorus = loud");
}

TEST_P(KeepingTest, AnEditKeepsTheEncoding) {
    const QString kind = GetParam();
    const std::vector<QStringList> settings =
        kind == "flac"  ? std::vector<QStringList>{{"-5"}}
        : kind == "ogg" ? std::vector<QStringList>{{"-q", "10"}, {"-q", "-1"}, {"-q", "5"}, {"-b", "70"}}
                        : std::vector<QStringList>{{"--bitrate", "24"}, {"--bitrate", "320"}};
    const auto expect = [&](const QStringList &sound, const QStringList &setting) {
        SCOPED_TRACE(setting.join(' ').toStdString());
        make(sound + QStringList{wave, "synth", "3", "pinknoise"}, setting);
        const std::string form = "stream=codec_name,sample_rate,channels,channel_layout,bits_per_raw_sample";
        const std::string before = probed(form.c_str());
        const double size = double(QFileInfo(saved).size());
        convert(saved);
        EXPECT_EQ(probed(form.c_str()), before);
        EXPECT_NEAR(double(QFileInfo(saved).size()), size, 0.1 * size);
    };
    for (const QStringList &setting : settings)
        expect({"-r", "44100", "-b", "16", "-c", "2"}, setting);
    for (const char *channels : {"1", "6", "8"})
        expect({"-r", "48000", "-b", "24", "-c", channels},
               kind == "opus" ? QStringList{"--bitrate", "420"} : QStringList());
}

TEST_P(KeepingTest, SpeakersStayWhereTheyAre) {
    make({"-r", "48000", "-c", "6", wave, "synth", "1", "sine", "300", "sine", "500", "sine", "700", "sine",
          "50", "sine", "900", "sine", "1100"});
    convert(saved);
    const QByteArray sound = outputOf("ffmpeg", {"-v", "error", "-i", saved, "-f", "f32le", "-"});
    std::vector<float> samples(size_t(sound.size()) / sizeof(float));
    std::memcpy(samples.data(), sound.constData(), size_t(sound.size()));
    std::vector<int> pitches;
    for (size_t channel = 0; channel < 6; channel++) {
        int swings = 0;
        for (size_t frame = 12'001; frame < 36'000; frame++)
            swings += samples[(frame - 1) * 6 + channel] < 0 && samples[frame * 6 + channel] >= 0;
        pitches.push_back(2 * swings);
    }
    const Result<Tracks> tracks = open(saved);
    ASSERT_TRUE(tracks);
    EXPECT_EQ(format->unfaithfulReasons(*tracks, {}), QStringList());
    (*tracks)[1]->metadata()->setValue("mute", true);
    EXPECT_EQ(format->unfaithfulReasons(*tracks, {}).size(), 1);
    ASSERT_TRUE(save(*tracks));
    const QMSoundData muted = (*open(saved))[1]->sound()->data();
    EXPECT_LT(muted.peak(0, 1000, 40'000).high, 0.001F);

    EXPECT_THAT(pitches, testing::Pointwise(testing::Truly([](const auto &pair) {
                                                return std::abs(std::get<0>(pair) - std::get<1>(pair)) < 5;
                                            }),
                                            {300, 500, 700, 50, 900, 1100}));
}

TEST_P(KeepingTest, UnusualSpeakersAreMixedWhereNobodyCanTellThem) {
    const std::tuple<const char *, const char *, bool> layouts[] = {
        {"3.1", isFlac() ? "3.1" : "stereo", isFlac()}, {"5.1(side)", isFlac() ? "5.1(side)" : "5.1", true}};
    for (const auto &[layout, expected, isKept] : layouts) {
        outputOf("ffmpeg", {"-v", "error", "-y", "-f", "lavfi", "-i", "anoisesrc=d=0.2", "-af",
                            QString("aformat=channel_layouts=") + layout, "-c:a", "pcm_s16le", wave});
        const auto wav = QMSoundFormatManager::sharedInstance().formatForFile(wave);
        const Result<Tracks> tracks = wav->reader()->readSoundFromFile(wave, metadata, *task);
        ASSERT_TRUE(tracks);
        EXPECT_EQ(format->unfaithfulReasons(*tracks, {}).isEmpty(), isKept) << layout;
        ASSERT_TRUE(save(*tracks));
        EXPECT_EQ(probed("stream=channel_layout"), expected);
    }
}

TEST_P(KeepingTest, WhatIsMissingMovesNothing) {
    make({"-r", "44100", "-b", "16", "-c", "2", wave, "synth", "20", "noise", "gain", "-20"});
    std::vector<float> samples(2 * 20 * 44100);
    std::mt19937 random;
    for (float &sample : samples)
        sample = float(random() % 1000) / 20'000;
    for (size_t second = 0; second < 20; second++)
        samples[2 * (second * 44100 + 100)] = 0.9F;
    ASSERT_TRUE(save({trackOf(dataOf(samples, 2, 44100))}));
    QByteArray file = platform::readFile(saved).value();
    for (qsizetype i = file.size() / 2; i < file.size() * 5 / 8; i++)
        file[i] = char(random());
    ASSERT_TRUE(platform::writeFile(saved, file));

    const auto reader = format->reader();
    const Result<Tracks> tracks = reader->readSoundFromFile(saved, metadata, *task);
    ASSERT_TRUE(tracks);
    EXPECT_TRUE(reader->missesParts());
    const QMSoundData data = tracks->front()->sound()->data();
    ASSERT_EQ(data.length(), 20 * 44100);
    std::vector<float> found(samples.size());
    data.read(found.data(), 0, data.length());
    for (const size_t second : {2, 9, 14, 18}) {
        const auto start = found.begin() + std::ptrdiff_t(2 * second * 44100);
        EXPECT_NEAR(double(std::max_element(start, start + 88'200) - start), 200, 4) << second;
    }
}

TEST_P(KeepingTest, ATitleLeavesDamageWhereItIs) {
    make({"-r", "44100", "-c", "2", wave, "synth", "4", "noise", "gain", "-20"},
         isFlac() ? QStringList{"--no-padding"} : QStringList());
    const QByteArray whole = platform::readFile(saved).value();
    EXPECT_FALSE(missesParts(whole));
    QList<qsizetype> places = {6000, whole.size() - 20'000, whole.size() - 100};
    if (!isFlac())
        places += whole.lastIndexOf("OggS", whole.size() - 20'000) + 26; // in the size of a page
    for (const qsizetype place : places) {
        SCOPED_TRACE(place);
        QByteArray damaged = whole;
        damaged[place] = char(~damaged[place]);
        EXPECT_TRUE(missesParts(damaged));
        const int64_t length = lengthOf(damaged);
        EXPECT_GE(length, 3 * 44100);
        const QByteArray sound = encodedSound();
        metadata["QMTitle"] = QString(100'000, 'x');
        ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
        EXPECT_EQ(encodedSound(), sound);
        const QByteArray titled = platform::readFile(saved).value();
        EXPECT_EQ(lengthOf(titled), length);
        EXPECT_TRUE(missesParts(titled));
    }
}

TEST_P(KeepingTest, AFileIsWhatItsContentSays) {
    make({"-r", "44100", "-c", "2", wave, "synth", "1", "sine"});
    const auto &manager = QMSoundFormatManager::sharedInstance();
    for (const char *extension : {"", ".wav", ".flac", ".ogg", ".oga", ".opus", ".mp3", ".aiff", ".xyz"}) {
        const QString copy = folder.filePath("copy") + extension;
        ASSERT_TRUE(QFile::copy(saved, copy));
        EXPECT_EQ(manager.formatForFile(copy), format) << extension;
        EXPECT_TRUE(open(copy)) << extension;
    }
}

TEST_P(KeepingTest, DamagedTagsEndNothing) {
    make({"-r", "8000", "-c", "1", wave, "synth", "0.1", "sine"});
    ASSERT_TRUE(QImage(9, 9, QImage::Format_RGB32).save(saved + ".png"));
    withMutagen(Tagged);
    const QByteArray file = platform::readFile(saved).value();
    std::mt19937 random;
    for (int round = 0; round < 100; round++) {
        QByteArray damaged = file.left(round % 3 ? file.size() : qsizetype(random() % 2000));
        for (int fault = 0; fault < round % 7 && !damaged.isEmpty(); fault++)
            damaged[qsizetype(random() % size_t(std::min<qsizetype>(damaged.size(), 1500)))] = char(random());
        ASSERT_TRUE(platform::writeFile(saved, damaged));
        const QVariantMap told = format->metadataForFile(saved).value_or(QVariantMap());
        if (!format->setMetadata(told, saved, saved, *task))
            EXPECT_EQ(platform::readFile(saved).value(), damaged);
    }
}

TEST_P(KeepingTest, AnEmptySoundStaysEmpty) {
    ASSERT_TRUE(save({trackOf(dataOf(std::vector<float>(), 2, 44100))}));
    outputOf("ffprobe", {"-v", "error", saved});
    const Result<Tracks> tracks = open(saved);
    ASSERT_TRUE(tracks);
    EXPECT_EQ(tracks->front()->sound()->length(), 0);
}

INSTANTIATE_TEST_SUITE_P(Codecs, KeepingTest, testing::Values("flac", "ogg", "opus"),
                         [](const auto &test) { return std::string(test.param); });

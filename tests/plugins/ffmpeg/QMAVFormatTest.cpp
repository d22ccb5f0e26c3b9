#include "framework/formats/MetadataMarkers.h"
#include "platform/system/Files.h"
#include "tests/support/CodecTest.h"

#include <QComboBox>
#include <QImage>
#include <QtEndian>
#include <thread>

using platform::Result;
using testing::HasSubstr;

namespace {

constexpr const char *Kinds[] = {"m4a", "mov", "3gp", "caf", "aac", "wma"};

struct QMAVFormatTest : CodecTest {
    QMAVFormatTest() : CodecTest("m4a") {}

    void use(const QString &extension) {
        format = QMSoundFormatManager::sharedInstance().formatForExtension(extension);
        saved = folder.filePath("Üben/Jürgen's \"1\"." + extension);
    }
    void make(const QStringList &arguments) const {
        outputOf("ffmpeg", QStringList{"-v", "error", "-y"} + arguments + QStringList(saved));
    }
    /// Returns a checksum of the encoded picture.
    QByteArray picture() const {
        return outputOf("ffmpeg",
                        {"-v", "error", "-i", saved, "-map", "0:v", "-c", "copy", "-f", "md5", "-"});
    }
    QMMarkerList::Markers markers() const { return markersIn(metadata); }
    void setMarkers(const QMMarkerList::Markers &markers) {
        metadata["QMMarkerList"] = platform::archivedValue(std::make_shared<QMMarkerList>(markers));
    }
};

QByteArray floatsOf(const QMTrack &track) {
    QByteArray bytes(track.sound()->length() * track.sound()->quality().sample(), Qt::Uninitialized);
    track.sound()->readData(bytes.data(), 0, track.sound()->length());
    return bytes;
}

const QStringList Picture = {"-f", "lavfi", "-i", "testsrc=d=4:s=64x48:r=25"};

} // namespace

TEST_F(QMAVFormatTest, KeepsLengthAndPosition) {
    const struct {
        const char *kind;
        int rate, channels, rateInFile = rate;
    } cases[] = {{"m4a", 44100, 2}, {"mov", 22050, 2},         {"3gp", 48000, 1}, {"caf", 48000, 2},
                 {"aac", 44100, 1}, {"aac", 192000, 1, 96000}, {"wma", 44100, 2}, {"wma", 22050, 1},
                 {"wma", 8000, 1},  {"wma", 96000, 2, 48000}};
    for (const auto &[kind, rate, channels, rateInFile] : cases) {
        SCOPED_TRACE(testing::Message() << kind << ' ' << rate);
        use(kind);
        metadata = {{"QMAVFormat-caf-CodecID", qint64(platform::fourChars("aac "))},
                    {"QMOriginalSampleRate", double(rate)}};
        setMarkers({{"Click", rate}});
        QMSoundData data{QMSoundQuality()};
        saveAndOpen(clickSound(rate, channels), data);
        EXPECT_EQ(data.quality(), QMSoundQuality(rateInFile, 4, channels));
        EXPECT_EQ(data.length(), 3 * rateInFile);
        EXPECT_EQ(loudest(data), rateInFile);
        EXPECT_EQ(markers(), QMMarkerList::Markers({{"Click", rateInFile}}));
    }
}

TEST_F(QMAVFormatTest, EncodesTheBeginningAsWellAsTheRest) {
    use("m4a");
    std::vector<int16_t> samples(44'100);
    for (size_t i = 0; i < samples.size(); i++)
        samples[i] = int16_t(std::lround(20'000 * std::cos(double(i) * M_PI / 50)));
    QMSoundData data{QMSoundQuality()};
    saveAndOpen(trackOf(dataOf(samples)), data);
    ASSERT_EQ(data.length(), 44'100);
    std::vector<float> opened(2000);
    data.read(opened.data(), 0, 2000);
    for (size_t i = 0; i < opened.size(); i++)
        ASSERT_NEAR(opened[i], float(samples[i]) / 32768, 0.03) << i;
}

TEST_F(QMAVFormatTest, OpensTheShortestSoundsAgain) {
    for (const char *kind : Kinds)
        for (const int frames : {0, 1, 500}) {
            SCOPED_TRACE(testing::Message() << kind << ' ' << frames);
            use(kind);
            metadata = {{"QMTitle", "Short"}};
            QMSoundData data{QMSoundQuality()};
            saveAndOpen(trackOf(QMSoundData::silence({44100, 2, 2}, frames)), data);
            EXPECT_EQ(data.length(), std::max(frames, 1));
            EXPECT_EQ(metadata["QMTitle"], "Short");
        }
}

TEST_F(QMAVFormatTest, LosslessCodecsKeepEverySample) {
    const struct {
        const char *extension, *key;
        uint32_t codec;
        int bits;
    } cases[] = {{"m4a", "QMAVFormat-m4a-CodecID", platform::fourChars("alac"), 16},
                 {"mp4", "QMAVFormat-mp4-CodecID", platform::fourChars("alac"), 24},
                 {"mov", "QMAVFormat-qt-CodecID", platform::fourChars("lpcm"), 24},
                 {"caf", "QMAVFormat-caf-CodecID", platform::fourChars("lpcm"), 8},
                 {"caf", "QMAVFormat-caf-CodecID", platform::fourChars("alac"), 24},
                 {"caf", "QMAVFormat-caf-CodecID", platform::fourChars("lpcm"), 32}};
    for (const auto &[extension, key, codec, bits] : cases) {
        SCOPED_TRACE(testing::Message() << extension << ' ' << bits);
        use(extension);
        const QString original = folder.filePath("original.wav");
        QStringList kind = {"-b", QString::number(bits)};
        if (bits == 32)
            kind += {"-e", "float"};
        outputOf("sox", QStringList{"-V1", "-n", "-r", "44100", "-c", "2"} + kind +
                            QStringList{original, "synth", "1.3", "noise"});
        convert(original, {{key, qint64(codec)}, {"QMBitdepth", bits}});
        const QStringList floats = {"-f", "f32le", "-"};
        const QByteArray samples = outputOf("ffmpeg", QStringList{"-v", "error", "-i", saved} + floats);
        EXPECT_EQ(samples, outputOf("ffmpeg", QStringList{"-v", "error", "-i", original} + floats));
        const Result<Tracks> tracks = open(saved);
        ASSERT_TRUE(tracks);
        EXPECT_EQ(floatsOf(*tracks->front()), samples);
        EXPECT_EQ(metadata["QMBitdepth"], bits);
        EXPECT_EQ(metadata[key], qint64(codec));
    }
}

TEST_F(QMAVFormatTest, KeepsTagsAndMarkers) {
    QImage cover(4, 3, QImage::Format_RGB32);
    cover.fill(Qt::red);
    const QVariantMap tags = {{"QMTitle", "Jürgen = größer"},
                              {"QMArtist", "日本 🎵"},
                              {"QMComment", "Two\nlines"},
                              {"QMComposer", "Anna"},
                              {"QMGenre", "Noise"},
                              {"QMYear", "1999"},
                              {"QMConductor", "Karl"},
                              {"QMBeats", "120"},
                              {"QMArtwork", cover},
                              {"QMGrouping", "Demo"},
                              {"QMPodcastURL", "http://localhost/feed"}};
    const QMMarkerList::Markers list = {{"At", 0, 2},    {"the same", 0, 3},  {"One = 1; #\\", 1, 0},
                                        {"", 22'050, 0}, {"Αρχή", 44'100, 5}, {"Last", 100'001, 0}};
    const auto expectAll = [&] {
        for (const auto &[key, value] : tags.asKeyValueRange())
            EXPECT_EQ(metadata[key], value) << key.toStdString();
        EXPECT_EQ(markers(), list);
    };
    for (const char *kind : Kinds) {
        SCOPED_TRACE(kind);
        use(kind);
        metadata = tags;
        metadata["QMOriginalSampleRate"] = 44100.0;
        setMarkers(list);
        QMSoundData data{QMSoundQuality()};
        saveAndOpen(clickSound(44100, 2), data);
        expectAll();
        writeTagsAnew();
        ASSERT_TRUE(open(saved));
        expectAll();

        // Other markers leave the sound unchanged.
        const QByteArray sound = outputOf("ffmpeg", {"-v", "error", "-i", saved, "-f", "md5", "-"});
        const QMMarkerList::Markers others = {{"New", 4410, 0}};
        setMarkers(others);
        const Result<> changed = format->setMetadata(metadata, saved, saved, *task);
        ASSERT_TRUE(changed) << changed.error().text.toStdString();
        EXPECT_EQ(outputOf("ffmpeg", {"-v", "error", "-i", saved, "-f", "md5", "-"}), sound);
        ASSERT_TRUE(open(saved));
        EXPECT_EQ(markers(), others);
        EXPECT_EQ(metadata["QMComposer"], "Anna");
    }
}

TEST_F(QMAVFormatTest, ChaptersOfOtherProgramsAreMarkers) {
    make({"-f", "lavfi", "-i", "anoisesrc=d=3:r=48000"});
    const Result<Tracks> tracks = open(saved);
    ASSERT_TRUE(tracks);
    setMarkers({{"Verse", 12'345}, {"End", 100'001}});
    ASSERT_TRUE(save(*tracks));
    EXPECT_EQ(outputOf("ffprobe", {"-v", "error", "-show_entries", "chapter=start:chapter_tags", "-of",
                                   "csv=p=0", saved}),
              "0,\n12345,Verse\n100001,End\n");
}

TEST_F(QMAVFormatTest, PutsSoundUnderTheOldPicture) {
    for (const char *kind : {"mp4", "mov"}) {
        SCOPED_TRACE(kind);
        use(kind);
        make(Picture + QStringList{"-itsoffset", "0.5", "-f", "lavfi", "-i", "sine=d=2:r=48000"});
        const QByteArray before = picture();
        const Result<Tracks> tracks = open(saved);
        ASSERT_TRUE(tracks);
        EXPECT_EQ(metadata["QMArtwork"].value<QImage>().size(), QSize(64, 48)); // a still of the film
        EXPECT_NEAR(double(tracks->front()->sound()->length()), 2.5 * 48000, 1100);
        EXPECT_EQ(floatsOf(*tracks->front()).left(20'000 * 4), QByteArray(20'000 * 4, 0))
            << "begins too early";
        ASSERT_TRUE(save({clickSound(48000, 2)}));
        EXPECT_EQ(picture(), before);
        EXPECT_EQ(probed("stream=codec_type"), "video audio");
        ASSERT_TRUE(open(saved));
        EXPECT_EQ(metadata["QMQuickTimeMovie"], saved);

        // When the film with the picture is missing, the save fails and leaves the old file.
        const QByteArray file = *platform::readFile(saved);
        const QStringList there = files();
        metadata["QMQuickTimeMovie"] = folder.filePath("gone.mp4");
        EXPECT_FALSE(save({clickSound(48000, 2)}));
        EXPECT_EQ(*platform::readFile(saved), file);
        EXPECT_EQ(files(), there);
    }
}

TEST_F(QMAVFormatTest, TellsWhereThePictureOfAFilmHasNoPlace) {
    use("mov");
    make(Picture + QStringList{"-f", "lavfi", "-i", "sine=d=2", "-c:v", "prores"});
    const Result<Tracks> tracks = open(saved);
    ASSERT_TRUE(tracks);
    EXPECT_EQ(format->unfaithfulReasons(*tracks, metadata), QStringList());
    use("mp4");
    EXPECT_EQ(format->unfaithfulReasons(*tracks, metadata),
              QStringList("The picture of the film will be missing."));
    ASSERT_TRUE(save(*tracks));
    EXPECT_EQ(probed("stream=codec_type"), "audio");
}

TEST_F(QMAVFormatTest, LeavesTheOldFileWhenASaveIsCancelled) {
    const auto tenMinutes = trackOf(QMSoundData::silence({48000, 4, 2}, 600 * 48000));
    for (const char *kind : {"mp4", "caf", "aac", "wma"}) {
        use(kind);
        if (kind == QLatin1String("mp4"))
            make(Picture + QStringList{"-f", "lavfi", "-i", "sine=d=2:r=48000"});
        else
            ASSERT_TRUE(save({clickSound(48000, 2)}));
        ASSERT_TRUE(open(saved));
        const QByteArray file = *platform::readFile(saved);
        const QStringList there = files();
        for (const int milliseconds : {0, 20, 200}) {
            SCOPED_TRACE(testing::Message() << kind << ' ' << milliseconds);
            const auto cancelled = QMTaskController::taskWithName("Save");
            const std::jthread user([&] {
                std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
                cancelled->cancel();
            });
            const Result<> written = format->writer()->writeTracks({tenMinutes}, saved, metadata, *cancelled);
            ASSERT_FALSE(written);
            EXPECT_TRUE(written.error().isCancelled()) << written.error().text.toStdString();
            EXPECT_TRUE(*platform::readFile(saved) == file);
            EXPECT_EQ(files(), there);
        }
    }
}

TEST_F(QMAVFormatTest, MixesTheSoundsThatAreHeard) {
    use("mov");
    const QStringList sounds = Picture + QStringList{"-f",   "lavfi", "-i",   "sine=440:d=1:r=22050",
                                                     "-f",   "lavfi", "-i",   "sine=880:d=2:r=48000",
                                                     "-map", "0",     "-map", "1",
                                                     "-map", "2",     "-c:a", "pcm_s16le"};
    for (const auto &[enabled, seconds] : {std::pair("default", 2), {"0", 1}}) {
        make(sounds + QStringList{"-disposition:a:0", "default", "-disposition:a:1", enabled});
        const Result<Tracks> tracks = open(saved);
        ASSERT_TRUE(tracks);
        ASSERT_EQ(tracks->size(), 1);
        const auto sound = tracks->front()->sound();
        EXPECT_EQ(sound->length(), int64_t(seconds * sound->quality().rate()));
        EXPECT_EQ(metadata.contains(QMSoundFormat::MoreThanStereo), seconds != 1) << "the other one stays";
        // Without tracks, only tags change, so nothing is lost.
        EXPECT_TRUE(format->unfaithfulReasons({}, metadata).isEmpty());
    }
}

TEST_F(QMAVFormatTest, TellsOfDamage) {
    for (const char *kind : Kinds) {
        SCOPED_TRACE(kind);
        use(kind);
        make({"-f", "lavfi", "-i", "anoisesrc=d=3:r=48000:a=0.5", "-c:a",
              QString(kind) == "wma"   ? "wmav2"
              : QString(kind) == "caf" ? "pcm_s16le"
                                       : "aac"});
        QByteArray file = *platform::readFile(saved);
        bearsDamage(file, 1'000'000, 6);
        if (QString(kind) == "caf") { // only a missing end of plain samples can be noticed
            EXPECT_FALSE(missesParts(file));
            EXPECT_TRUE(missesParts(file.first(1 << 16)));
            continue;
        }
        std::fill_n(file.begin() + file.size() / 2, 2000, '\x55');
        ASSERT_TRUE(platform::writeFile(saved, file));
        const auto reader = format->reader();
        const auto tracks = reader->readSoundFromFile(saved, metadata, *task);
        ASSERT_TRUE(tracks);
        EXPECT_TRUE(reader->missesParts());
        EXPECT_NEAR(double(tracks->front()->sound()->length()), 3 * 48000, 4200);
    }
}

/// The decoder then has more to say about details than about errors.
TEST_F(QMAVFormatTest, TellsOfDamageInLongSongs) {
    make({"-f", "lavfi", "-i", "anoisesrc=d=180:r=44100:a=0.3:seed=3", "-ac", "2", "-b:a", "128k"});
    QByteArray file = *platform::readFile(saved);
    std::mt19937 random(1);
    for (qsizetype i = file.size() / 10; i < file.size() / 9; i++)
        file[i] = char(random());
    EXPECT_TRUE(missesParts(file));
}

/// Garbage may look like a change of the channels.
TEST_F(QMAVFormatTest, GarbageCostsNoSoundBehindIt) {
    make({"-f", "lavfi", "-i",
          "aevalsrc=sin(t*t*900)|cos(t*99)|sin(t*999)|0|sin(t*99)|cos(t*t*99):d=20:c=5.1", "-b:a", "320k",
          "-aac_pns", "0"});
    QByteArray file = *platform::readFile(saved);
    const auto lastSeconds = [&] {
        const Result<Tracks> tracks = open(saved);
        const QMSoundData sound = tracks ? tracks->front()->sound()->data() : QMSoundData(QMSoundQuality());
        EXPECT_EQ(sound.length(), 20 * 44100);
        return floatsOf(*trackOf(sound.part(12 * 44100, sound.length())));
    };
    const QByteArray whole = lastSeconds();
    std::mt19937 random(1);
    std::generate_n(file.begin() + file.size() / 2, 1 << 16, [&] { return char(random()); });
    EXPECT_TRUE(missesParts(file));
    EXPECT_TRUE(lastSeconds() == whole);
}

TEST_F(QMAVFormatTest, GarbageInOpusIsNotDeafening) {
    use("mp4");
    make({"-f", "lavfi", "-i", "anoisesrc=d=10:r=48000:a=0.3:seed=1", "-c:a", "libopus", "-b:a", "128k"});
    QByteArray file = *platform::readFile(saved);
    std::mt19937 random(1);
    std::generate_n(file.begin() + file.size() / 4, file.size() / 2, [&] { return char(random()); });
    EXPECT_TRUE(missesParts(file));
    const QMSoundData sound = open(saved)->front()->sound()->data();
    std::vector<float> samples(size_t(sound.length() * sound.quality().channels()));
    sound.read(samples.data(), 0, sound.length());
    EXPECT_LT(*std::ranges::max_element(samples), 3);
}

TEST_F(QMAVFormatTest, OpensNoFileWithoutAnythingToHear) {
    make({"-f", "lavfi", "-i", "anoisesrc=d=1:r=44100", "-c:a", "alac"});
    const QByteArray file = *platform::readFile(saved);
    const qsizetype places = file.lastIndexOf("stco"); // which tell where the sound lies
    EXPECT_EQ(lengthOf(file.first(places + 8)), -1);
}

TEST_F(QMAVFormatTest, SavesWhatIsLeftOfAFilm) {
    use("mp4");
    make(Picture + QStringList{"-f", "lavfi", "-i", "anoisesrc=d=4:r=44100", "-movflags", "faststart"});
    const QByteArray places = outputOf("ffprobe", {"-v", "error", "-select_streams", "v", "-show_entries",
                                                   "packet=pos", "-of", "csv=p=0", saved});
    constexpr int Whole = 50;
    const qsizetype end = places.split('\n').value(Whole).replace(",", "").toLongLong() + 10;
    ASSERT_TRUE(platform::writeFile(saved, platform::readFile(saved)->first(end)));
    const Result<Tracks> tracks = open(saved);
    ASSERT_TRUE(tracks);
    const Result<> written = save(*tracks);
    ASSERT_TRUE(written) << written.error().text.toStdString();
    EXPECT_THAT(probed("stream=nb_frames"), testing::StartsWith(std::to_string(Whole) + ' '));
}

TEST_F(QMAVFormatTest, ReadsWhatIsLeftWhereMostIsDamaged) {
    make({"-f", "lavfi", "-i", "anoisesrc=d=4:r=44100:a=0.5"});
    QByteArray file = *platform::readFile(saved);
    std::mt19937 random(1);
    const qsizetype start = file.indexOf("mdat"), end = file.indexOf("moov") - 4;
    for (qsizetype i = start + (end - start) / 4; i < end; i++)
        file[i] = char(random());
    ASSERT_TRUE(platform::writeFile(saved, file));
    const auto reader = format->reader();
    const auto tracks = reader->readSoundFromFile(saved, metadata, *task);
    ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
    EXPECT_TRUE(reader->missesParts());
    EXPECT_GE(tracks->front()->sound()->length(), 44100 * 9 / 10);
}

TEST_F(QMAVFormatTest, CallsNoSoundDamagedThatBeginsLate) {
    use("wma");
    const QStringList sound = {"-f", "lavfi", "-i", "sine=d=3"}, late = {"-output_ts_offset", "5"};
    for (const QStringList &more : {late, Picture + QStringList{"-c:v", "wmv2"}}) {
        make(sound + more + QStringList{"-c:a", "wmav2"});
        const auto reader = format->reader();
        ASSERT_TRUE(reader->readSoundFromFile(saved, metadata, *task));
        EXPECT_FALSE(reader->missesParts()) << more.front().toStdString();
    }
}

TEST_F(QMAVFormatTest, CallsNoSoundDamagedForItsCover) {
    make({"-f", "lavfi", "-i", "sine=d=1", "-f", "lavfi", "-i", "color=s=16x16:d=0.04", "-c:v", "png",
          "-disposition:v", "attached_pic"});
    QByteArray file = *platform::readFile(saved);
    const qsizetype chunk = file.indexOf("IDAT");
    ASSERT_GT(chunk, 0);
    file[chunk - 2] = '\x7F'; // lets the picture end in the middle
    EXPECT_FALSE(missesParts(file));
}

/// Saved streams end in the middle of a frame, and old programs write their tag behind the sound.
TEST_F(QMAVFormatTest, TakesPlainAacAsOthersLeaveIt) {
    use("aac");
    make({"-f", "lavfi", "-i", "sine=d=3"});
    const QByteArray file = *platform::readFile(saved);
    EXPECT_FALSE(missesParts(file.chopped(50)));
    ASSERT_TRUE(platform::writeFile(saved, file + QByteArray("TAGOld").leftJustified(128, '\0')));
    ASSERT_TRUE(open(saved));
    EXPECT_EQ(metadata["QMTitle"], "Old");
    metadata["QMTitle"] = "New";
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    EXPECT_EQ(probed("format_tags=title"), "New");
}

TEST_F(QMAVFormatTest, KnowsWhereAPieceOfAStreamEnds) {
    use("mp4");
    const QDir stream(folder.path());
    outputOf("ffmpeg", QStringList{"-v",
                                   "error",
                                   "-f",
                                   "lavfi",
                                   "-i",
                                   "testsrc=d=8.2:s=64x48:r=25",
                                   "-f",
                                   "lavfi",
                                   "-i",
                                   "anoisesrc=d=8.2:r=48000:a=0.3",
                                   "-c:v",
                                   "mpeg4",
                                   "-g",
                                   "25",
                                   "-f",
                                   "hls",
                                   "-hls_time",
                                   "2",
                                   "-hls_segment_type",
                                   "fmp4",
                                   "-hls_list_size",
                                   "0",
                                   "-hls_fmp4_init_filename",
                                   "head",
                                   stream.filePath("part.m3u8")});
    const auto from = [&](int first) {
        QByteArray piece = *platform::readFile(stream.filePath("head"));
        for (int part = first; part < 5; part++)
            piece += *platform::readFile(stream.filePath(QString("part%1.m4s").arg(part)));
        return piece;
    };
    for (const int first : {0, 2, 3}) {
        SCOPED_TRACE(first);
        const QByteArray piece = from(first);
        EXPECT_FALSE(missesParts(piece));
        EXPECT_NEAR(double(lengthOf(piece)), (8.2 - 2 * first) * 48000, 2100);
        EXPECT_TRUE(missesParts(piece.chopped(piece.size() / 3)));
    }
}

TEST_F(QMAVFormatTest, KeepsTheEndOfASoundThatBeginsLate) {
    make({"-f", "lavfi", "-i", "sine=d=2:r=48000", "-output_ts_offset", "0.2"});
    EXPECT_GE(lengthOf(*platform::readFile(saved)), 2 * 48000);
}

TEST_F(QMAVFormatTest, LeavesWhatIsBehindDamageInItsPlace) {
    std::vector<float> samples(size_t(10 * 44100));
    std::mt19937 random(1);
    for (float &sample : samples)
        sample = float(random() % 1000) / 10000;
    samples[9 * 44100] = 0.9F;
    for (const char *kind : {"aac", "wma"}) {
        SCOPED_TRACE(kind);
        use(kind);
        metadata.clear();
        ASSERT_TRUE(save({trackOf(dataOf(samples))}));
        const auto missesParts = [&](const QByteArray &file) {
            EXPECT_TRUE(platform::writeFile(saved, file));
            const auto reader = format->reader();
            const Result<Tracks> tracks = reader->readSoundFromFile(saved, metadata, *task);
            EXPECT_TRUE(tracks);
            // A frame of the file holds so many samples.
            constexpr int Frame = 1024;
            if (tracks && tracks->front()->sound()->length() > 9 * 44100)
                EXPECT_NEAR(double(loudest(tracks->front()->sound()->data())), 9 * 44100, 2 * Frame);
            return reader->missesParts();
        };
        const QByteArray whole = *platform::readFile(saved);
        EXPECT_FALSE(missesParts(whole));
        QByteArray damaged = whole;
        for (qsizetype i = whole.size() / 3; i < whole.size() / 2; i++)
            damaged[i] = char(random());
        EXPECT_TRUE(missesParts(damaged));
        EXPECT_TRUE(missesParts(whole.left(whole.size() / 2)));
    }
}

TEST_F(QMAVFormatTest, OpensOnlyTheFileItself) {
    make({"-f", "lavfi", "-i", "anoisesrc=d=1:r=48000"});
    const QByteArray sound = *platform::readFile(saved);
    for (const char *name : {"-i.m4a", "%d.m4a", "concat:a|b.m4a", "http:__x.m4a", "pipe:0"}) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(platform::writeFile(folder.filePath(name), sound));
        EXPECT_TRUE(open(folder.filePath(name)));
        EXPECT_TRUE(format->setMetadata(metadata, folder.filePath(name), folder.filePath(name), *task));
    }
    EXPECT_EQ(lengthOf("ffconcat version 1.0\nfile '../-i.m4a'\n"), -1);
    QByteArray copyProtected = sound;
    copyProtected.replace(copyProtected.lastIndexOf("mp4a"), 4, "drms");
    EXPECT_EQ(lengthOf(copyProtected), -1);
    make({"-f", "lavfi", "-i", "sine=d=1", "-f", "matroska"});
    EXPECT_EQ(open(saved).error().text, "It is of no kind that the editor knows.");
}

/// These atoms are nested deeper than any stack reaches. ffmpeg skips tracks outside of their usual place.
TEST_F(QMAVFormatTest, OpensFilesWithoutEndInTheirDepths) {
    make({"-f", "lavfi", "-i", "anoisesrc=d=1:r=48000"});
    constexpr qint32 Depth = 200'000;
    QByteArray atoms;
    for (qint32 left = Depth; left > 0; left--) {
        const qint32 size = qToBigEndian(8 * left);
        atoms += QByteArray(reinterpret_cast<const char *>(&size), 4) + "trak";
    }
    const int64_t length = lengthOf(*platform::readFile(saved));
    EXPECT_EQ(lengthOf(*platform::readFile(saved) + atoms), length);
    EXPECT_FALSE(format->setMetadata(metadata, saved, saved, *task));
}

TEST_F(QMAVFormatTest, AddsNoHoursOfSilence) {
    use("wma");
    make({"-f", "lavfi", "-i", "sine=d=3", "-ar", "8000", "-af", "asetpts=PTS+gt(T\\,1)*5*3600/TB"});
    EXPECT_LT(lengthOf(*platform::readFile(saved)), 700 * 8000);
}

/// ffmpeg 5 writes any number as the duration of a packet.
TEST_F(QMAVFormatTest, FindsEachFrameInFlacOfACafFile) {
    use("caf");
    make({"-f", "lavfi", "-i", "anoisesrc=d=3:r=44100", "-c:a", "flac"});
    QByteArray file = *platform::readFile(saved);
    constexpr qsizetype FramesPerPacket = 40;
    for (const quint32 duration : {20'000, 1000}) {
        qToBigEndian(duration, file.data() + FramesPerPacket);
        EXPECT_EQ(lengthOf(file), 3 * 44100) << duration;
    }
}

TEST_F(QMAVFormatTest, LooksForNoMoreTextsThanACafFileHasRoomFor) {
    use("caf");
    make({"-f", "lavfi", "-i", "sine=d=1", "-metadata", "title=Song"});
    QByteArray file = *platform::readFile(saved);
    constexpr qsizetype CountInChunk = 12;
    file.replace(file.indexOf("info") + CountInChunk, 4, "\xFF\xFF\xFF\xFF");
    EXPECT_EQ(lengthOf(file), 44100);
    EXPECT_EQ(metadata["QMTitle"], "Song");
}

TEST_F(QMAVFormatTest, BelievesNoLengthOfYears) {
    use("wma");
    make({"-f", "lavfi", "-i", "sine=d=1", "-ar", "8000"});
    QByteArray file = *platform::readFile(saved);
    const int64_t length = lengthOf(file);
    constexpr qsizetype Duration = 64;
    const qsizetype properties = file.indexOf(QByteArray::fromHex("a1dcab8c47a9cf118ee400c00c205365"));
    ASSERT_GE(properties, 0);
    qToLittleEndian(quint64(600) * 3600 * 10'000'000, file.data() + properties + Duration);
    EXPECT_EQ(lengthOf(file), length);
}

TEST_F(QMAVFormatTest, LetsTheUserChoose) {
    editSettings([](QWidget *dialog) {
        EXPECT_TRUE(dialog->findChild<QComboBox *>("bitRates")->isEnabled());
        EXPECT_FALSE(dialog->findChild<QComboBox *>("depths")->isEnabled());
        auto *formats = dialog->findChild<QComboBox *>("formats");
        formats->setFocus();
        QTest::keyClick(formats, Qt::Key_Down);
        EXPECT_FALSE(dialog->findChild<QComboBox *>("bitRates")->isEnabled());
        EXPECT_TRUE(dialog->findChild<QComboBox *>("depths")->isEnabled());
    });
    ASSERT_TRUE(save({clickSound(48000, 2)}));
    EXPECT_THAT(probed("stream=codec_name"), HasSubstr("alac"));
}

/// What must stay as it was in films and sounds of other programs when something else is changed.

#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"
#include "platform/system/Files.h"
#include "tests/support/CodecTest.h"

#include <QColor>
#include <QImage>
#include <QtEndian>

using platform::Result;

namespace {

const QStringList Noise = {"-f", "lavfi", "-i", "anoisesrc=d=2:r=44100:a=0.3:seed=1"},
                  Film = {"-f", "lavfi", "-i", "testsrc=d=2:s=64x48:r=10"},
                  Picture = {"-c:v", "mpeg4", "-g", "5"};

struct KeptMedia : CodecTest {
    explicit KeptMedia(const QString &extension = "mp4") : CodecTest(extension) {}

    void use(const QString &extension) {
        format = QMSoundFormatManager::sharedInstance().formatForExtension(extension);
        saved = folder.filePath("Üben/kept." + extension);
    }
    void make(const QStringList &arguments) const {
        outputOf("ffmpeg", QStringList{"-v", "error", "-y"} + arguments + QStringList(saved));
    }
    void writeText(const QString &name, const QByteArray &text) const {
        EXPECT_TRUE(platform::writeFile(folder.filePath(name), text));
    }
    /// Returns the time and a checksum of each packet in the given streams: by default all but chapters and
    /// covers.
    std::vector<std::string> packets(const QStringList &which = {"0:V?", "0:a?", "0:s?"}) const {
        QStringList arguments = {"-nostdin", "-v", "error", "-i", saved};
        for (const QString &streams : which)
            arguments += {"-map", streams};
        std::vector<std::string> packets;
        for (const QByteArray &line :
             outputOf("ffmpeg", arguments + QStringList{"-c", "copy", "-f", "framehash", "-"}).split('\n'))
            if (!line.startsWith('#') && !line.isEmpty())
                packets.push_back(line.toStdString());
        std::ranges::sort(packets);
        return packets;
    }
    Result<> change(const QString &key, const QVariant &value) {
        metadata[key] = value;
        return format->setMetadata(metadata, saved, saved, *task);
    }
    Result<> setMarker(const QString &name, int64_t position) {
        return change("QMMarkerList", platform::archivedValue(std::make_shared<QMMarkerList>(
                                          QMMarkerList::Markers{{name, position, 0}})));
    }
    /// Saves the sound without its first 1000 frames.
    void cut() {
        const Result<Tracks> tracks = open(saved);
        ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
        const QMSoundData sound = tracks->front()->sound()->data();
        const Result<> written = save({trackOf(sound.part(1000, sound.length()))});
        ASSERT_TRUE(written) << written.error().text.toStdString();
    }
};

struct Kind {
    const char *name, *extension;
    QStringList arguments;
};

struct KeptPackets : KeptMedia, testing::WithParamInterface<Kind> {
    KeptPackets() { use(GetParam().extension); }
};

const Kind Kinds[] = {
    {"Sound", "m4a", Noise},
    {"HeadFirst", "mp4", Film + Noise + Picture + QStringList{"-movflags", "faststart"}},
    {"Fragments", "mp4", Film + Noise + Picture + QStringList{"-movflags", "frag_keyframe"}},
    {"DelayedFragments", "mov",
     Film + Noise + Picture + QStringList{"-movflags", "frag_keyframe+empty_moov+delay_moov"}},
    {"Wma", "wma", Noise + QStringList{"-c:a", "wmav2"}},
    {"LateWma", "wma", Noise + QStringList{"-c:a", "wmav2", "-output_ts_offset", "0.5"}},
    {"Wmv", "wma", Film + Noise + QStringList{"-c:v", "wmv2", "-c:a", "wmav2"}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Files, KeptPackets, testing::ValuesIn(Kinds),
                         [](const auto &info) { return info.param.name; });

TEST_P(KeptPackets, StayUnderNewTitlesAndMarkers) {
    make(GetParam().arguments);
    const auto before = packets();
    metadata = format->metadataForFile(saved).value_or(QVariantMap());
    // The second title replaces one that the editor itself wrote.
    for (const QString name : {"Here", "There, with a longer name"}) {
        metadata["QMTitle"] = name;
        const Result<> changed = setMarker(name, 22'050);
        ASSERT_TRUE(changed) << changed.error().text.toStdString();
        EXPECT_EQ(packets(), before);
    }
    metadata = format->metadataForFile(saved).value_or(QVariantMap());
    EXPECT_EQ(metadata["QMTitle"], "There, with a longer name");
    EXPECT_EQ(markersIn(metadata), QMMarkerList::Markers({{"There, with a longer name", 22'050, 0}}));
}

TEST_F(KeptMedia, AFileThatCannotTakeATitleStaysAsItWas) {
    // Old films may have a compressed header, whose positions can't be corrected when the sound behind it
    // moves.
    use("mov");
    make(Film + Noise + Picture + QStringList{"-movflags", "faststart"});
    QByteArray file = *platform::readFile(saved);
    const qsizetype start = file.indexOf("moov") - 4;
    const auto size = qsizetype(qFromBigEndian<quint32>(file.data() + start));
    const auto atom = [](const char *type, const QByteArray &content) {
        QByteArray head(4, '\0');
        qToBigEndian(quint32(content.size() + 8), head.data());
        return head + type + content;
    };
    const QByteArray compressed =
        atom("moov", atom("cmov", atom("dcom", "zlib") + atom("cmvd", qCompress(file.mid(start, size)))));
    file.replace(start, size, compressed + atom("free", QByteArray(size - compressed.size() - 8, '\0')));
    ASSERT_TRUE(platform::writeFile(saved, file));

    ASSERT_TRUE(open(saved));
    const Result<> changed = change("QMTitle", QString(5000, 'x'));
    ASSERT_FALSE(changed);
    EXPECT_THAT(changed.error().text.toStdString(), testing::HasSubstr("left as it was"));
    EXPECT_EQ(*platform::readFile(saved), file);
}

TEST_F(KeptMedia, CamerasFindTheirDataAgain) {
    writeText("places.srt",
              "1\n00:00:00,500 --> 00:00:01,000\nNorth\n\n2\n00:00:01,100 --> 00:00:01,500\nEast\n");
    make(Film + Noise + QStringList{"-i", folder.filePath("places.srt")} + Picture +
         QStringList{"-c:s", "mov_text"});
    // Turns the subtitles into a track of an unknown type, as cameras write them.
    QByteArray film = *platform::readFile(saved);
    ASSERT_TRUE(platform::writeFile(saved, film.replace("tx3g", "mebx").replace("sbtl", "meta")));
    const auto data = packets({"0:d"}), picture = packets({"0:V"});
    ASSERT_FALSE(data.empty());
    ASSERT_TRUE(open(saved));
    ASSERT_TRUE(setMarker("Here", 22'050));
    EXPECT_EQ(packets({"0:2"}), data);
    for (int round = 0; round < 2; round++) {
        cut();
        EXPECT_EQ(packets({"0:V"}), picture);
        const std::string tracks = probed("stream=index,codec_tag_string");
        const size_t place = tracks.find(" mebx");
        ASSERT_NE(place, std::string::npos) << tracks;
        EXPECT_EQ(packets({QString("0:") + tracks[place - 1]}), data);
    }
}

TEST_F(KeptMedia, SubtitlesOfFragmentsStayInSight) {
    writeText("words.srt",
              "1\n00:00:00,500 --> 00:00:01,000\nOne\n\n2\n00:00:01,200 --> 00:00:01,500\nTwo\n");
    make(Film + Noise + QStringList{"-i", folder.filePath("words.srt")} + Picture +
         QStringList{"-c:s", "mov_text", "-movflags", "frag_keyframe"});
    const auto words = [&] {
        return outputOf("ffmpeg", {"-v", "error", "-i", saved, "-map", "0:s", "-f", "srt", "-"})
            .toStdString();
    };
    // In fragments, each subtitle lasts until the next one.
    for (int round = 0; round < 2; round++) {
        cut();
        EXPECT_THAT(words(), testing::ContainsRegex("--> 00:00:01,2..\nOne\n\n2\n.* 00:00:01,5..\nTwo"));
    }
    const Tracks tracks = *open(saved);
    EXPECT_EQ(format->unfaithfulReasons(tracks, metadata), QStringList());
    for (const char *other : {"flac", "m4a"})
        EXPECT_THAT(QMSoundFormatManager::sharedInstance()
                        .formatForExtension(other)
                        ->unfaithfulReasons(tracks, metadata)
                        .join(' ')
                        .toStdString(),
                    testing::HasSubstr("subtitles"));
}

TEST_F(KeptMedia, ACutSoundIsNoSurpriseInAFilm) {
    make(Film + Noise + Picture + QStringList{"-metadata:s:a", "language=ger"});
    const Tracks tracks = *open(saved);
    EXPECT_EQ(format->unfaithfulReasons(tracks, metadata), QStringList());
    const QMSoundData sound = tracks.front()->sound()->data();
    const Tracks shorter = {trackOf(sound.part(9000, sound.length()))};
    EXPECT_EQ(format->unfaithfulReasons(shorter, metadata).size(), 1) << "it no longer fits the picture";
    ASSERT_TRUE(save(shorter));
    EXPECT_THAT(probed("stream_tags=language"), testing::HasSubstr("ger"));
}

TEST_F(KeptMedia, OtherLanguagesStayInAFilm) {
    make(Film + Noise +
         QStringList{"-f", "lavfi", "-i", "sine=d=2:r=48000", "-map", "0", "-map", "1", "-map", "2"} +
         Picture + QStringList{"-disposition:a:1", "0", "-metadata:s:a:1", "language=deu"});
    const auto german = packets({"0:a:1"});
    for (int round = 0; round < 2; round++) {
        cut();
        EXPECT_EQ(packets({"0:a:1"}), german);
        EXPECT_EQ(probed("stream_tags=language"), "und und deu");
        EXPECT_EQ(probed("stream_disposition=default"), "1 1 0");
    }
    const Tracks tracks = *open(saved);
    EXPECT_EQ(format->unfaithfulReasons(tracks, metadata), QStringList());
    const auto song = QMSoundFormatManager::sharedInstance().formatForExtension("flac");
    EXPECT_THAT(song->unfaithfulReasons(tracks, metadata).join(' ').toStdString(),
                testing::HasSubstr("German"));

    // Without a picture, nothing would keep the second language in step.
    use("m4a");
    make(Noise + QStringList{"-f", "lavfi", "-i", "sine=d=2", "-map", "0", "-map", "1", "-disposition:a:1",
                             "0", "-metadata:s:a:1", "language=deu"});
    ASSERT_TRUE(open(saved));
    EXPECT_THAT(partsLost(metadata).join(' ').toStdString(), testing::HasSubstr("German"));
}

/// Many programs mark all languages as those to play.
TEST_F(KeptMedia, LanguagesAreNeverMixed) {
    make(Film + Noise + QStringList{"-f", "lavfi", "-i", "sine=d=2", "-map", "0", "-map", "1", "-map", "2"} +
         Picture +
         QStringList{"-disposition:a", "default", "-metadata:s:a:0", "language=eng", "-metadata:s:a:1",
                     "language=deu"});
    const auto german = packets({"0:a:1"});
    for (int round = 0; round < 2; round++) {
        cut();
        EXPECT_EQ(packets({"0:a:1"}), german);
        EXPECT_EQ(probed("stream_tags=language"), "und eng deu");
    }
    EXPECT_FALSE(metadata.contains(QMSoundFormat::MoreThanStereo));
}

TEST_F(KeptMedia, FilmsOfAnyBrandKeepTheirPicture) {
    for (const char *brand : {"3gp4", "3g2a", "M4A ", "M4V "}) {
        SCOPED_TRACE(brand);
        make(Film + Noise + Picture + QStringList{"-brand", brand});
        format = QMSoundFormatManager::sharedInstance().formatForFile(saved);
        const auto picture = packets({"0:V"});
        cut();
        EXPECT_EQ(packets({"0:V?"}), picture);
    }
}

TEST_F(KeptMedia, QuickTimeFilmsKnowAllLanguages) {
    use("mp4"); // where ffmpeg writes such languages
    make(Film + Noise + QStringList{"-f", "lavfi", "-i", "sine=d=2", "-map", "0", "-map", "1", "-map", "2"} +
         Picture +
         QStringList{"-disposition:a:1", "0", "-metadata:s:v", "language=swe", "-metadata:s:a:0",
                     "language=nld", "-metadata:s:a:1", "language=deu"});
    const Tracks tracks = *open(saved);
    use("mov");
    ASSERT_TRUE(save(tracks));
    EXPECT_EQ(probed("stream_tags=language"), "swe nld deu");
}

TEST_F(KeptMedia, FilmsFromPhonesKeepTheirPlace) {
    use("mov");
    make(Film + Noise + Picture +
         QStringList{"-movflags", "use_metadata_tags", "-metadata",
                     "com.apple.quicktime.location.ISO6709=+52.5+013.4/"});
    const auto place = [&] { return probed("format_tags=com.apple.quicktime.location.ISO6709"); };
    ASSERT_EQ(place(), "+52.5+013.4/");
    ASSERT_TRUE(open(saved));
    ASSERT_TRUE(change("QMTitle", "Title"));
    EXPECT_EQ(place(), "+52.5+013.4/");
    for (int round = 0; round < 2; round++) {
        cut();
        EXPECT_EQ(place(), "+52.5+013.4/");
        EXPECT_EQ(metadata["QMTitle"], "Title");
    }
}

TEST_F(KeptMedia, RecordingsFromPhonesKeepTheirPlaceAndDate) {
    make(Film + Noise + Picture +
         QStringList{"-movflags", "use_metadata_tags", "-metadata", "com.android.version=13", "-metadata",
                     "location=+52.5000+013.4000/", "-metadata", "creation_time=2023-01-02T03:04:05Z"});
    // The sound of the film becomes a file of its own, and that is edited, too.
    for (const char *kind : {"m4a", "m4a", "m4b", "mov", "mp4"}) {
        SCOPED_TRACE(kind);
        const Tracks tracks = *open(saved);
        metadata.remove("QMQuickTimeMovie");
        use(kind);
        ASSERT_TRUE(save(tracks));
        EXPECT_EQ(probed("format_tags=com.android.version"), "13");
        EXPECT_THAT(probed("format_tags=location"), testing::StartsWith("+52.5000+013.4000/"));
        EXPECT_EQ(probed("stream_tags=creation_time"), "2023-01-02T03:04:05.000000Z");
    }
}

/// Such songs have no edit list. Only a tag tells how many frames lie before the sound.
TEST_F(KeptMedia, OldSongsBeginWhereTheyDidUnderNewMarkers) {
    use("m4a");
    writeText("chapters", ";FFMETADATA1\n[CHAPTER]\nTIMEBASE=1/1\nSTART=0\nEND=2\ntitle=Old\n");
    for (const QStringList &chapters : {QStringList(), {"-i", folder.filePath("chapters")}}) {
        SCOPED_TRACE(chapters.size());
        make(Noise + chapters + QStringList{"-use_editlist", "0"});
        outputOf("/usr/bin/python3", {"-c", R"(
import sys, mutagen.mp4 as m
file = m.MP4(sys.argv[1])
file['----:com.apple.iTunes:iTunSMPB'] = b' 00000000 00000400 00000278 0000000000015888'
file.save())",
                                      saved});
        const auto samples = [&] {
            const QMSoundData sound = open(saved)->front()->sound()->data();
            std::vector<float> samples(size_t(sound.length()));
            sound.read(samples.data(), 0, sound.length());
            return samples;
        };
        const std::vector<float> before = samples();
        EXPECT_EQ(before.size(), 2 * 44'100);
        for (const char *name : {"Here", "There"}) {
            const Result<> changed = setMarker(name, 22'050);
            ASSERT_TRUE(changed) << changed.error().text.toStdString();
            EXPECT_TRUE(samples() == before);
            const QByteArray heard = outputOf("ffmpeg", {"-v", "error", "-i", saved, "-f", "f32le", "-"});
            EXPECT_TRUE(heard.startsWith(
                QByteArrayView(reinterpret_cast<const char *>(before.data()), before.size() * 4)))
                << "other programs begin too early";
        }
    }
}

/// ffmpeg has names of its own for some tags.
TEST_F(KeptMedia, TagsOfFFMpegGoAlongOnce) {
    for (const char *kind : {"wma", "caf"}) {
        SCOPED_TRACE(kind);
        use(kind);
        make(Noise + QStringList{"-metadata", "title=Old", "-metadata", "artist=Anna", "-metadata",
                                 "date=1999", "-metadata", "disc=2", "-metadata", "show=Noon"});
        const auto from = format;
        const Tracks tracks = *open(saved);
        metadata["QMTitle"] = "New";
        use("flac");
        metadata = format->metadataFrom(from, metadata);
        ASSERT_TRUE(save(tracks));
        const auto tag = [&](const char *name) { return probed(QString("format_tags=%1").arg(name)); };
        EXPECT_EQ(tag("title"), "New");
        EXPECT_EQ(tag("artist"), "Anna");
        EXPECT_EQ(tag("date"), "1999");
        EXPECT_EQ(tag("disc"), "2");
        EXPECT_EQ(tag("show"), "Noon");
    }
}

TEST_F(KeptMedia, TagsGoAlongToOtherKindsOfFiles) {
    const QString pictures[] = {folder.filePath("front.png"), folder.filePath("back.png")};
    for (const QString &path : pictures) {
        QImage picture(9, 9, QImage::Format_RGB32);
        picture.fill(path == pictures[0] ? Qt::red : Qt::blue);
        ASSERT_TRUE(picture.save(path));
    }
    use("m4a");
    make(Noise);
    outputOf("/usr/bin/python3", {"-c", R"(
import sys, mutagen.mp4 as m
file = m.MP4(sys.argv[1])
for name, value in {'ldes': 'Long', 'cpil': True, 'pcst': True, 'tvsh': 'Show', 'tvsn': [3], 'stik': [1],
                    '----:com.apple.iTunes:MOOD': [b'calm', b'dark'], '----:org.example:Thing': b'x'}.items():
    file[name] = value
file['covr'] = [m.MP4Cover(open(path, 'rb').read(), 14) for path in sys.argv[2:]]
file.save())",
                                  saved, pictures[0], pictures[1]});
    const auto tags = [&] {
        return outputOf("/usr/bin/python3",
                        {"-c",
                         "import sys, mutagen\nfor tag in sorted(map(str, mutagen.File(sys.argv[1]).tags"
                         ".items())): 'too' in tag or 'velmora' in tag or print(tag)",
                         saved});
    };
    const QByteArray before = tags();
    const auto m4a = format;
    const Tracks tracks = *open(saved);
    use("flac");
    metadata = format->metadataFrom(m4a, metadata);
    ASSERT_TRUE(save(tracks));
    ASSERT_TRUE(open(saved));
    for (const char *name : {"PODCASTDESC", "COMPILATION", "TVSHOW", "TVSEASON", "org.example:Thing"})
        EXPECT_TRUE(metadata.contains(QString("QMVorbisComment-") + name)) << name;
    const auto flac = format;
    use("m4a");
    metadata = format->metadataFrom(flac, metadata);
    ASSERT_TRUE(save(tracks));
    EXPECT_EQ(tags().toStdString(), before.toStdString());
}

/// A part of a sound must not keep the number by which databases know the whole.
TEST_F(KeptMedia, TagsThatAreTakenAwayStayAway) {
    for (const auto &[kind, name, other] :
         {std::tuple("m4a", "----:com.apple.iTunes:MusicBrainz Track Id", "----:com.apple.iTunes:MOOD"),
          {"wma", "MusicBrainz/Track Id", "WM/Mood"}}) {
        use(kind);
        make(Noise);
        outputOf("/usr/bin/python3", {"-c",
                                      "import sys, mutagen\nfile = mutagen.File(sys.argv[1])\n"
                                      "for name in sys.argv[2:]:\n"
                                      "    file[name] = [b'17' if name[0] == '-' else '17']\nfile.save()",
                                      saved, name, other});
        const Tracks tracks = *open(saved);
        removeOwnTexts(metadata, {"MUSICBRAINZTRACKID"});
        ASSERT_TRUE(save(tracks));
        const QByteArray tags = outputOf(
            "/usr/bin/python3", {"-c", "import sys, mutagen; print(mutagen.File(sys.argv[1]).tags)", saved});
        EXPECT_FALSE(tags.contains(name)) << name;
        EXPECT_TRUE(tags.contains(other)) << other;
    }
}

TEST_F(KeptMedia, AnEditEncodesAsBefore) {
    const struct {
        const char *extension;
        QStringList encoding;
        std::string after;
        bool isAnother = false; ///< the save warns of another encoding
    } cases[] = {{"caf", {"-c:a", "pcm_mulaw"}, "pcm_mulaw"},
                 {"mov", {"-c:a", "pcm_alaw"}, "pcm_alaw"},
                 {"mp4", {"-c:a", "flac", "-strict", "-2", "-sample_fmt", "s16"}, "alac", true},
                 {"wma", {"-c:a", "pcm_s24le"}, "pcm_s24le"},
                 {"wma", {"-c:a", "wmav1", "-b:a", "32k"}, "wmav1"}};
    for (const auto &[extension, encoding, after, isAnother] : cases) {
        SCOPED_TRACE(extension + encoding[1].toStdString());
        use(extension);
        make(Noise + encoding);
        cut();
        EXPECT_EQ(partsLost(metadata).size(), isAnother);
        EXPECT_EQ(probed("stream=codec_name"), after);
    }
    // Voice recorders use lower bit rates than any encoder supports. A save must work all the same.
    metadata = {{"QMWMACodec", 2}, {"QMBitrate", 16}};
    EXPECT_TRUE(save({clickSound(8000, 1)}));
}

TEST_F(KeptMedia, BitRatesStayOverManyEdits) {
    // Pauses need fewer bits than the user chose. Their mean must not become the next choice.
    std::vector<float> samples(3 * 44'100);
    std::mt19937 random(1);
    for (size_t i = 2 * 44'100; i < samples.size(); i++)
        samples[i] = float(random() % 1000) / 2000;
    for (const char *extension : {"m4a", "caf", "aac"}) {
        SCOPED_TRACE(extension);
        use(extension);
        const QString rateKey = extension == QLatin1String("aac")
                                    ? "QMAFBitrate - AAC/ADTS-AudioFile"
                                    : QString("QMAVFormat-%1-Bitrate").arg(extension);
        metadata = {{rateKey, 160'000}, {"QMAVFormat-caf-CodecID", qint64(platform::fourChars("aac "))}};
        ASSERT_TRUE(save({trackOf(dataOf(samples))}));
        for (int round = 0; round < 2; round++) {
            cut();
            ASSERT_TRUE(open(saved));
            EXPECT_EQ(metadata[rateKey].toInt(), 160'000);
            EXPECT_LT(metadata["QMBitrate"].toInt(), 150);
        }
    }
}

TEST_F(KeptMedia, TheBitRateIsThatOfAllFragments) {
    use("m4a");
    make(Noise + QStringList{"-b:a", "96k", "-movflags", "dash+global_sidx", "-frag_duration", "200000"});
    ASSERT_TRUE(open(saved));
    EXPECT_NEAR(metadata["QMBitrate"].toInt(), 96, 10);
    EXPECT_NEAR(metadata["QMAVFormat-m4a-Bitrate"].toInt(), 96'000, 10'000);
}

TEST_F(KeptMedia, AllPicturesStay) {
    use("m4a");
    for (const char *color : {"red", "blue"})
        outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", QString("color=%1:s=16x16").arg(color),
                            "-frames:v", "1", folder.filePath(QString(color) + ".png")});
    make(Noise + QStringList{"-i", folder.filePath("red.png"), "-i", folder.filePath("blue.png"), "-map", "0",
                             "-map", "1", "-map", "2", "-c:v", "copy", "-disposition:v", "attached_pic"});
    const auto second = packets({"0:v:1"});
    cut();
    EXPECT_EQ(packets({"0:v:1"}), second);
    ASSERT_TRUE(open(saved));
    QImage green(8, 8, QImage::Format_RGB32);
    green.fill(Qt::green);
    ASSERT_TRUE(change("QMArtwork", green));
    EXPECT_EQ(packets({"0:v:1"}), second);
    ASSERT_TRUE(open(saved));
    EXPECT_EQ(metadata["QMArtwork"].value<QImage>().pixelColor(0, 0), QColor(Qt::green));
}

TEST_F(KeptMedia, SoundsShowTheirCover) {
    for (const char *extension : {"mp4", "mov"}) {
        SCOPED_TRACE(extension);
        use(extension);
        metadata = {};
        for (const Qt::GlobalColor color : {Qt::green, Qt::red}) {
            QImage cover(32, 16, QImage::Format_RGB32);
            cover.fill(color);
            if (metadata.isEmpty()) {
                metadata["QMArtwork"] = cover;
                ASSERT_TRUE(save({clickSound(48000, 2)}));
            } else {
                ASSERT_TRUE(change("QMArtwork", cover));
            }
            const auto size = platform::readFile(saved)->size();
            // The cover is shown for as long as the sound lasts.
            EXPECT_THAT(probed("stream=codec_name,width,height,nb_frames,duration"),
                        testing::HasSubstr("mjpeg 32 16 3.000000 1"));
            ASSERT_TRUE(open(saved));
            EXPECT_EQ(metadata["QMArtwork"].value<QImage>().pixelColor(0, 0), QColor(color));
            EXPECT_FALSE(metadata.contains("QMQuickTimeMovie"));
            ASSERT_TRUE(change("QMTitle", "Title"));
            EXPECT_NEAR(double(platform::readFile(saved)->size()), double(size), 5000);
        }
    }
}

TEST_F(KeptMedia, SlowSoundsKeepTheirEndAndTheirMarkers) {
    for (const auto &[extension, rate] : {std::pair("caf", 6000), {"wma", 6000}, {"aac", 7350}}) {
        SCOPED_TRACE(extension);
        use(extension);
        make({"-f", "lavfi", "-i", QString("anoisesrc=d=3:r=%1").arg(rate), "-c:a",
              extension == QLatin1String("wma")   ? "wmav2"
              : extension == QLatin1String("caf") ? "pcm_s16le"
                                                  : "aac"});
        const Result<Tracks> tracks = open(saved);
        ASSERT_TRUE(tracks);
        EXPECT_NEAR(double(tracks->front()->sound()->length()), 3 * 8000, 2500);
        ASSERT_TRUE(setMarker("At a second", 8000));
        ASSERT_TRUE(open(saved));
        EXPECT_NEAR(double(markersIn(metadata).at(0).position), 8000, 8);
    }
}

TEST_F(KeptMedia, MarkersOfACafFileCountItsOwnFrames) {
    use("caf");
    metadata = {{"QMAVFormat-caf-CodecID", qint64(platform::fourChars("aac "))}};
    ASSERT_TRUE(save({clickSound(192'000, 1)}));
    // After the save, the document goes on to count at this rate.
    metadata["QMOriginalSampleRate"] = 192'000.0;
    ASSERT_TRUE(setMarker("Click", 192'000));
    ASSERT_TRUE(open(saved));
    EXPECT_EQ(markersIn(metadata), QMMarkerList::Markers({{"Click", 96'000, 0}}));
}

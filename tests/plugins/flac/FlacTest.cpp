#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"
#include "platform/system/Files.h"
#include "tests/support/CodecTest.h"

#include <QImage>
#include <QtEndian>
#include <cmath>
#include <numeric>
#include <random>

using platform::Result;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

class FlacTest : public CodecTest {
protected:
    FlacTest() : CodecTest("flac") {}

    void makeNoise(const char *bits, const char *channels = "2", const char *seconds = "2") {
        outputOf("sox", {"-V1", "-R", "-n", "-b", bits, "-c", channels, wave, "synth", seconds, "noise"});
    }
    QByteArray decoded() {
        const QStringList raw = {"--force-raw-format", "--endian=little", "--sign=signed"};
        return outputOf("flac", QStringList{"-s", "-d", "-c"} + raw + QStringList{saved});
    }
    /// Returns the WAV or AIFF file whose chunks the saved file contains. Since version 1.5, `flac` fails if
    /// those about the sound differ from the ones that it writes itself.
    QByteArray restored(const QString &extension = "wav") {
        const QString back = folder.filePath("back." + extension);
        outputOf("flac", {"-s", "-f", "-d", "--keep-foreign-metadata", "-o", back, saved});
        const QByteArray file = platform::readFile(back).value(), archive = platform::readFile(saved).value();
        const bool isWave = extension == "wav";
        EXPECT_TRUE(archive.contains((isWave ? "riff" : "aiff") + file.left(12)));
        for (const auto &[name, size] : {std::pair{"fmt ", 24}, {"data", 8}, {"COMM", 26}, {"SSND", 16}})
            if (const qsizetype start = file.indexOf(name); start > 0)
                EXPECT_TRUE(archive.contains(file.mid(start, size))) << name;
        return file;
    }

    const QString wave = folder.filePath("sound.wav"), original = folder.filePath("original.flac");
};

/// Returns a picture of noise, which can't be compressed.
QImage noise(int side) {
    QImage image(side, side, QImage::Format_RGB32);
    std::mt19937 random;
    for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++)
            image.setPixel(x, y, random() | 0xFF000000);
    return image;
}

} // namespace

TEST_F(FlacTest, LosesNothing) {
    for (int level = 0; level <= 8; level++) {
        SCOPED_TRACE(level);
        // Some FLAC files have more than 128 frames.
        makeNoise(level % 2 ? "16" : "24", level % 3 ? "2" : "1", "4");
        const QByteArray samples = outputOf("sox", {wave, "-t", "raw", "-"});
        convert(wave, {{"QMFlacquality", level}});
        outputOf("flac", {"-s", "-t", saved});
        EXPECT_TRUE(decoded() == samples);
        convert(saved);
        EXPECT_TRUE(decoded() == samples);
    }
}

TEST_F(FlacTest, DithersWhatIsFainterThanASample) {
    std::vector<float> tone(48000);
    for (size_t i = 0; i < tone.size(); i++)
        tone[i] = 0.4F / 32768 * std::sin(float(i) * 0.1F);
    metadata = {{"QMBitdepth", 16}};
    QMSoundData data{QMSoundQuality()};
    saveAndOpen(trackOf(dataOf(tone, 1, 48000)), data);
    std::vector<float> found(tone.size());
    data.read(found.data(), 0, data.length());
    const auto level = [&](const std::vector<float> &sound) {
        return std::inner_product(sound.begin(), sound.end(), tone.begin(), 0.0);
    };
    EXPECT_NEAR(level(found), level(tone), 0.05 * level(tone));
}

TEST_F(FlacTest, KeepsTagsAndCoversOfAnySize) {
    makeNoise("16");
    const QString tags = folder.filePath("tags"), cover = folder.filePath("cover.jpg");
    ASSERT_TRUE(platform::writeFile(tags, "title=Τίτλος\nARTIST=日本語 🎵\nARTIST=Another\nYEAR=1999\n"
                                          "DATE=2001\nMUSICBRAINZ_TRACKID=1234\n"
                                          "REPLAYGAIN_TRACK_GAIN=-3 dB\nCREATOR=Someone"));
    ASSERT_TRUE(noise(30).save(cover));
    outputOf("flac", {"-s", "--picture", cover, "-o", original, wave});
    outputOf("metaflac", {"--no-utf8-convert", "--import-tags-from", tags, original});
    convert(original);
    EXPECT_EQ(metadata["QMTitle"], "Τίτλος");
    EXPECT_EQ(metadata["QMYear"], "2001");
    EXPECT_EQ(format->metadataForFile(saved).value_or(QVariantMap())["QMTitle"], "Τίτλος");
    EXPECT_EQ(outputOf("metaflac", {"--no-utf8-convert", "--export-tags-to=-", saved}).toStdString(),
              "CREATOR=Velmora Pro\nTITLE=Τίτλος\nARTIST=日本語 🎵\nARTIST=Another\nDATE=2001\n"
              "MUSICBRAINZ_TRACKID=1234\n");
    EXPECT_TRUE(outputOf("metaflac", {"--export-picture-to=-", saved}) == platform::readFile(cover).value());
    EXPECT_TRUE(outputOf("metaflac", {"--list", "--block-type=PICTURE", saved}).contains("width: 30"));

    const QImage big = noise(2600); // 20 MB as a PNG file
    convert(wave, {{"QMArtwork", big}});
    outputOf("flac", {"-s", "-t", saved});
    ASSERT_TRUE(open(saved));
    EXPECT_EQ(metadata["QMArtwork"].value<QImage>().size(), big.size());
}

TEST_F(FlacTest, KeepsBlocksOfOtherPrograms) {
    makeNoise("16");
    outputOf("flac", {"-s", "-f", "-o", original, wave});
    QByteArray file = platform::readFile(original).value();
    // Inserts a block of another program behind the first one.
    file.insert(42, QByteArray("\2\0\0\x8NameData", 12));
    ASSERT_TRUE(platform::writeFile(original, file));
    convert(original);
    const QByteArray blocks = outputOf("metaflac", {"--list", "--block-type=APPLICATION", saved});
    EXPECT_EQ(blocks.count("METADATA"), 1);
    EXPECT_TRUE(blocks.contains("application ID: 4e616d65") && blocks.contains("Data")) << blocks.constData();
}

/// Returns a chunk of a WAV file.
static QByteArray chunk(const char *name, const QByteArray &content) {
    QByteArray size(4, '\0');
    qToLittleEndian(quint32(content.size()), size.data());
    return name + size + content + QByteArray(content.size() % 2, '\0');
}

TEST_F(FlacTest, HoldsWhatWasInTheWaveFile) {
    makeNoise("16");
    QByteArray bext(602, '\0');
    qToLittleEndian<quint64>(480'000, bext.data() + 338); // ten seconds after midnight
    const QByteArray note = chunk("iXML", "<BWFXML><NOTE>Rain</NOTE></BWFXML>"),
                     engineer = chunk("LIST", "INFO" + chunk("IENG", "Anna"));
    QByteArray file = platform::readFile(wave).value() + chunk("bext", bext) + note + engineer +
                      chunk("smpl", QByteArray(36, '\0'));
    qToLittleEndian(quint32(file.size() - 8), file.data() + 4);
    ASSERT_TRUE(platform::writeFile(wave, file));

    const QString back = folder.filePath("back.wav");
    const auto expectBack = [&](const char *how, bool hasList) {
        SCOPED_TRACE(how);
        metadata["QMTimeReference"] = 11; // as after a cut at the start
        ASSERT_TRUE(save(*open(saved)));
        const QByteArray found = restored();
        EXPECT_TRUE(found.contains(note));
        EXPECT_EQ(found.contains(engineer), hasList);
        EXPECT_FALSE(found.contains("smpl")) << "it holds for the old sound alone";
        const qsizetype start = found.indexOf("bext") + 8;
        ASSERT_GT(start, 8);
        EXPECT_EQ(qFromLittleEndian<quint64>(found.constData() + start + 338), 480'000);
        EXPECT_TRUE(outputOf("sox", {back, "-t", "raw", "-"}) == outputOf("sox", {wave, "-t", "raw", "-"}));
    };
    outputOf("flac", {"-s", "-f", "--keep-foreign-metadata", "-o", saved, wave});
    expectBack("archived by flac", true);
    convert(wave);
    expectBack("converted", false);
}

TEST_F(FlacTest, TheWaveFileGetsTheFormOfAnEditedSound) {
    for (const char *extension : {"wav", "aiff"})
        for (const char *bits : {"16", "24"}) {
            SCOPED_TRACE(std::string(extension) + bits);
            const QString whole = folder.filePath(QString("whole.") + extension);
            outputOf("sox",
                     {"-V1", "-n", "-r", "44100", "-b", bits, "-c", "2", whole, "synth", "1", "noise"});
            outputOf("flac", {"-s", "-f", "--keep-foreign-metadata", "-o", saved, whole});
            ASSERT_TRUE(open(saved));
            ASSERT_TRUE(save({trackOf(dataOf(std::vector<float>(999, 0.5F), 1, 96000))}));
            restored(extension);
        }
}

/// A WAV file that is made of the FLAC file again must not have the old title.
TEST_F(FlacTest, ANewTitleIsAlsoInTheWaveFile) {
    makeNoise("16");
    const auto waveWith = [](const QByteArray &title) {
        return chunk("bext", title.leftJustified(602, '\0')) +
               chunk("LIST", "INFO" + chunk("INAM", title + '\0') + chunk("IENG", "Anna"));
    };
    QByteArray file = platform::readFile(wave).value() + waveWith("Old");
    qToLittleEndian(quint32(file.size() - 8), file.data() + 4);
    ASSERT_TRUE(platform::writeFile(wave, file));

    const auto expect = [&](const QByteArray &title) {
        const QByteArray found = restored();
        EXPECT_TRUE(found.contains(chunk("INAM", title + '\0'))) << title.constData();
        EXPECT_TRUE(found.contains(chunk("IENG", "Anna")));
        EXPECT_TRUE(found.contains(chunk("bext", title.leftJustified(602, '\0')))) << title.constData();
    };
    for (const QStringList &comments : {QStringList{"-T", "TITLE=Old"}, {}}) {
        SCOPED_TRACE(comments.join(' ').toStdString());
        outputOf("flac", QStringList{"-s", "-f", "--keep-foreign-metadata", "-o", saved, wave} + comments);
        const Tracks tracks = *open(saved);
        EXPECT_EQ(metadata["QMTitle"], "Old");
        metadata["QMTitle"] = "New one";
        ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
        expect("New one");
        metadata["QMTitle"] = "Another";
        ASSERT_TRUE(save(tracks));
        expect("Another");
        ASSERT_TRUE(open(saved));
        metadata.remove("QMTitle");
        ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
        EXPECT_FALSE(restored().contains("INAM"));
        ASSERT_TRUE(open(saved));
        EXPECT_FALSE(metadata.contains("QMTitle")) << "it comes back";
    }
}

TEST_F(FlacTest, HoldsWhatWasInTheAiffFile) {
    const auto aiffChunk = [](const char *name, const QByteArray &content) {
        QByteArray size(4, '\0');
        qToBigEndian(quint32(content.size()), size.data());
        return name + size + content;
    };
    const auto marks = [&](char move) {
        QByteArray marks =
            QByteArray::fromHex("0003 0001 00001010 0161 0002 00002010 0162 0003 00003010 0163");
        for (const int position : {7, 15, 23})
            marks[position] = char(marks[position] + move);
        return aiffChunk("MARK", marks);
    };
    const QByteArray others =
        aiffChunk("ZZZZ", "Data") +
        // loops between the first two markers
        aiffChunk("INST", QByteArray::fromHex("3c00007f017f0000000100010002000000000000"));
    const QString aiff = folder.filePath("sound.aiff");
    outputOf("sox", {"-V1", "-n", "-b", "16", aiff, "synth", "1", "noise"});
    QByteArray file = platform::readFile(aiff).value() + aiffChunk("NAME", "Name") + marks(0) + others;
    qToBigEndian(quint32(file.size() - 8), file.data() + 4);
    ASSERT_TRUE(platform::writeFile(aiff, file));
    const auto archive = [&] {
        outputOf("flac", {"-s", "-f", "--keep-foreign-metadata", "-o", saved, aiff});
        return *open(saved);
    };
    const auto changeMarkers = [&](const auto &change) {
        QMMarkerList::Markers markers = markersIn(metadata);
        change(markers);
        setMarkers(metadata, markers);
    };

    const Tracks tracks = archive();
    EXPECT_EQ(metadata["QMTitle"], "Name");
    EXPECT_THAT(otherTagsLost(metadata, {}).join(' ').toStdString(),
                HasSubstr("ZZZZ, hints for samplers (INST)"));
    EXPECT_EQ(otherTagsLost(metadata, format->otherTags()), QStringList());
    changeMarkers([](auto &markers) { // as after a cut
        for (QMMarker &marker : markers)
            marker.position--;
    });
    ASSERT_TRUE(save(tracks));
    const auto other = QMSoundFormatManager::sharedInstance().formatForExtension("aiff");
    ASSERT_TRUE(other->writer()->writeTracks(tracks, aiff, other->metadataFrom(format, metadata), *task));
    for (const QByteArray &now : {restored("aiff"), platform::readFile(aiff).value()}) {
        EXPECT_TRUE(now.contains(aiffChunk("NAME", "Name")));
        EXPECT_TRUE(now.contains(marks(-1)));
        EXPECT_TRUE(now.contains(others));
    }
    metadata.remove("QMAiffChunks"); // other kinds of files only keep the numbers of the markers
    metadata["QMArtwork"] = noise(8);
    ASSERT_TRUE(other->writer()->writeTracks(tracks, aiff, metadata, *task));
    EXPECT_TRUE(platform::readFile(aiff).value().contains(marks(-1)));

    archive(); // now with a cover, and with the editor's own data about the markers
    EXPECT_TRUE(metadata.contains("QMArtwork"));
    metadata.remove("QMArtwork");
    changeMarkers([](auto &markers) { markers.erase(markers.begin()); });
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    restored("aiff");
    const auto markers = markersIn(other->metadataForFile(folder.filePath("back.aiff")).value());
    ASSERT_EQ(markers.size(), 2);
    EXPECT_EQ(markers[0].name, "b");
    ASSERT_TRUE(open(saved));
    EXPECT_FALSE(metadata.contains("QMArtwork")) << "it comes back";
}

TEST_F(FlacTest, TheTracksOfADiscAreMarkers) {
    const QString sheet = folder.filePath("sheet.cue");
    ASSERT_TRUE(platform::writeFile(
        sheet, "CATALOG 1234567890123\nFILE \"sound.wav\" WAVE\n"
               "  TRACK 01 AUDIO\n    FLAGS PRE\n    ISRC ABCDE1234567\n    INDEX 01 00:00:00\n"
               "  TRACK 02 AUDIO\n    ISRC ABCDE7654321\n    INDEX 00 00:00:50\n    INDEX 01 00:01:00\n"));
    outputOf("sox", {"-V1", "-n", "-R", "-r", "44100", "-b", "16", "-c", "2", wave, "synth", "2", "noise"});
    outputOf("flac", {"-s", "-f", "--cuesheet=" + sheet, "-o", saved, wave});
    const auto tracks = [&] {
        const QByteArray text = outputOf("metaflac", {"--list", "--block-type=CUESHEET", saved});
        // The first line has the number of the block.
        return text.mid(text.indexOf('\n')).toStdString();
    };
    const auto move = [&](int64_t frames, size_t first) {
        QMMarkerList::Markers markers = markersIn(metadata);
        markers.erase(markers.begin(), markers.begin() + qsizetype(first));
        for (QMMarker &marker : markers)
            marker.position = std::max<int64_t>(marker.position + frames, 0);
        metadata["QMMarkerList"] = platform::archivedValue(std::make_shared<QMMarkerList>(markers));
    };

    const std::string before = tracks();
    changeTitle();
    EXPECT_EQ(tracks(), before);
    EXPECT_EQ(outputOf("metaflac", {"--export-tags-to=-", saved}).count("CHAPTER"), 0);
    Tracks sound = *open(saved);
    ASSERT_TRUE(save(sound));
    EXPECT_EQ(tracks(), before) << "it is encoded anew";

    move(-1, 0); // as after a cut
    ASSERT_TRUE(save(sound));
    outputOf("flac", {"-s", "-t", saved});
    QByteArray expected = QByteArray::fromStdString(before);
    expected.replace("is CD: true", "is CD: false").replace("lead-in: 88200", "lead-in: 0");
    expected.replace("offset: 14700", "offset: 14699").replace("number: 170", "number: 255");
    EXPECT_EQ(tracks(), expected.toStdString());

    sound = *open(saved);
    move(0, 1);
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    EXPECT_THAT(tracks(), AllOf(HasSubstr("ABCDE7654321"), Not(HasSubstr("ABCDE1234567"))));
    move(0, 1);
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    EXPECT_EQ(tracks(), "");
    ASSERT_TRUE(open(saved));
    EXPECT_TRUE(markersIn(metadata).empty());
}

TEST_F(FlacTest, HoldsTheMarkersOfTheWaveFile) {
    makeNoise("16");
    const auto mark = [](quint32 place) {
        QByteArray point = QByteArray(8, '\0') + "data" + QByteArray(12, '\0');
        for (const int at : {4, 20})
            qToLittleEndian(place, point.data() + at);
        return chunk("cue ", QByteArray("\1\0\0\0", 4) + point);
    };
    const QByteArray note = chunk("note", QByteArray(4, '\0') + "A note"),
                     name = chunk("labl", QByteArray(4, '\0') + QByteArray("Verse\0", 6));
    QByteArray file = platform::readFile(wave).value() + mark(1000) + chunk("LIST", "adtl" + name + note);
    qToLittleEndian(quint32(file.size() - 8), file.data() + 4);
    ASSERT_TRUE(platform::writeFile(wave, file));
    outputOf("flac", {"-s", "-f", "--keep-foreign-metadata", "-o", saved, wave});

    const auto expectMarkerAt = [&](quint32 place, const char *how) {
        SCOPED_TRACE(how);
        const Tracks sound = *open(saved);
        ASSERT_EQ(markersIn(metadata).size(), 1);
        QMMarker marker = markersIn(metadata).front();
        EXPECT_EQ(marker.name, "Verse");
        EXPECT_EQ(marker.position, place);
        const QByteArray found = restored();
        EXPECT_TRUE(found.contains(mark(place)) && found.contains(note));
        marker.position++;
        metadata["QMMarkerList"] =
            platform::archivedValue(std::make_shared<QMMarkerList>(QMMarkerList::Markers{marker}));
    };
    expectMarkerAt(1000, "archived by flac");
    ASSERT_TRUE(format->setMetadata(metadata, saved, saved, *task));
    expectMarkerAt(1001, "with another marker");
    ASSERT_TRUE(save(*open(saved)));
    expectMarkerAt(1001, "encoded anew");
}

TEST_F(FlacTest, GoesOnWhereTheFormChanges) {
    QByteArray whole;
    for (const QStringList &form : {QStringList{"-r", "44100", "-c", "2"}, {"-r", "48000", "-c", "1"}}) {
        outputOf("sox", QStringList{"-V1", "-n", "-b", "16"} + form +
                            QStringList{wave, "synth", "1", "sine", "500"});
        outputOf("flac", {"-s", "-f", "--no-padding", "--no-seektable", "-o", original, wave});
        const QByteArray file = platform::readFile(original).value();
        whole += whole.isEmpty() ? file : file.mid(file.indexOf("\xFF\xF8"));
    }
    // Makes the header leave the length open.
    whole.replace(21, 5, QByteArray("\xF0\0\0\0\0", 5));
    ASSERT_TRUE(platform::writeFile(saved, whole));
    const auto reader = format->reader();
    const Result<Tracks> tracks = reader->readSoundFromFile(saved, metadata, *task);
    ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
    EXPECT_FALSE(reader->missesParts());
    const QMSoundData data = tracks->front()->sound()->data();
    EXPECT_EQ(data.quality(), QMSoundQuality(44100, 4, 2));
    EXPECT_NEAR(double(data.length()), 88'200, 2);
}

/// The numbers of the frames begin again in the second song.
TEST_F(FlacTest, OpensBothSongsThatWereJoined) {
    makeNoise("16", "2", "30");
    outputOf("flac", {"-s", "--no-seektable", "-o", saved, wave});
    const QByteArray song = platform::readFile(saved).value();
    EXPECT_EQ(lengthOf(song + song.mid(song.indexOf("\xFF\xF8"))), 2 * lengthOf(song));
}

TEST_F(FlacTest, BearsForeignTagsAndOggAroundIt) {
    makeNoise("16");
    outputOf("flac", {"-s", "-f", "-o", saved, wave});
    const QByteArray tag = "ID3" + QByteArray("\3\0\0\0\0\1\2", 7) + QByteArray(130, '\0');
    ASSERT_TRUE(platform::writeFile(saved, tag + platform::readFile(saved).value()));
    const QString unnamed = folder.filePath("unnamed"), inOgg = folder.filePath("sound.oga");
    ASSERT_TRUE(QFile::copy(saved, unnamed));
    EXPECT_EQ(QMSoundFormatManager::sharedInstance().formatForFile(unnamed), format);
    changeTitle();
    EXPECT_TRUE(platform::readFile(saved).value().startsWith(tag));

    const QByteArray samples = outputOf("sox", {wave, "-t", "raw", "-"});
    outputOf("flac", {"-s", "--ogg", "-o", inOgg, wave});
    saved = inOgg;
    changeTitle();
    outputOf("flac", {"-s", "-t", saved});
    convert(inOgg);
    EXPECT_TRUE(platform::readFile(saved).value().startsWith("OggS"));
    EXPECT_TRUE(decoded() == samples);

    // ffmpeg doesn't write the length into the file.
    QByteArray file = outputOf("ffmpeg", {"-v", "error", "-i", wave, "-c:a", "flac", "-f", "ogg", "-"});
    EXPECT_TRUE(missesParts(file + platform::readFile(saved).value())) << "the second song";
    EXPECT_FALSE(missesParts(file));
    file.back() = char(~file.back());
    EXPECT_TRUE(missesParts(file));
}

TEST_F(FlacTest, ADamagedByteMovesNothing) {
    outputOf("sox", {"-V1", "-n", "-R", "-r", "44100", "-b", "16", "-c", "1", wave, "synth", "30", "noise",
                     "gain", "-20"});
    const QByteArray expected = outputOf("sox", {wave, "-t", "f32", "-", "trim", "29"});
    for (const char *kind : {"--ogg", "--no-padding"}) {
        SCOPED_TRACE(kind);
        outputOf("flac", {"-s", "-f", kind, "-o", saved, wave});
        QByteArray file = platform::readFile(saved).value();
        file[file.size() / 2] = char(~file[file.size() / 2]);
        EXPECT_TRUE(missesParts(file));
        const Result<Tracks> tracks = open(saved);
        ASSERT_TRUE(tracks);
        const QMSoundData data = tracks->front()->sound()->data();
        ASSERT_EQ(data.length(), 30 * 44100);
        std::vector<float> end(44100);
        data.read(end.data(), 29 * 44100, 44100);
        EXPECT_EQ(std::memcmp(end.data(), expected.constData(), size_t(expected.size())), 0);
    }
}

TEST_F(FlacTest, ReadsManyChannelsAndLongFrames) {
    makeNoise("24", "8");
    outputOf("flac", {"-s", "--lax", "-b", "65535", "-o", original, wave});
    const Result<Tracks> tracks = open(original);
    ASSERT_TRUE(tracks);
    std::vector<int> channels;
    for (const auto &track : *tracks) {
        EXPECT_EQ(track->sound()->length(), 96000);
        channels.push_back(track->sound()->quality().channels());
    }
    EXPECT_EQ(channels, (std::vector<int>{2, 2, 2, 1, 1}));

    const QMSoundData sides = (*tracks)[2]->sound()->data();
    std::vector<float> samples(2 * 96000);
    sides.read(samples.data(), 0, 96000);
    const QByteArray last = outputOf("sox", {wave, "-t", "f32", "-", "remix", "7", "8"});
    EXPECT_EQ(std::memcmp(samples.data(), last.constData(), size_t(last.size())), 0);
}

TEST_F(FlacTest, OpensWhatIsLeftOfADamagedFile) {
    makeNoise("16");
    outputOf("flac", {"-s", "-o", original, wave});
    const QByteArray whole = platform::readFile(original).value();
    EXPECT_GT(lengthOf(whole.left(whole.size() / 2)), 30000);
    EXPECT_EQ(lengthOf(whole.left(8192)), -1) << "no frame is there";
    bearsDamage(whole, 96000);
}

TEST_F(FlacTest, TellsWhenTheDiskIsFull) {
    const std::vector<float> samples(48000);
    const auto writer = format->writer();
    int64_t blockBytes = 1 << 20;
    ASSERT_TRUE(writer->startWriteFile("/dev/full", {}));
    Result<> result = writer->startWriteData(0, {48000, 4, 1}, blockBytes);
    if (result)
        result = writer->writeBlock(samples.data(), int64_t(samples.size()) * 4);
    if (result)
        result = writer->endWriteData();
    if (result)
        result = writer->endWrite();
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error().code, ENOSPC);
}

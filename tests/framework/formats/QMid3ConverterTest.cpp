/*
 * Checks how QMid3Converter turns metadata into ID3 tags and back, for versions 2, 3 and 4. Other
 * programs read its tags and write tags for it, and small helpers build tags byte by byte for
 * cases those programs do not produce. The converter carries a version: dataFromTags writes in it,
 * and tagsFromData sets it to that of the tag it reads, so a test that wants another one must set
 * it after reading. Frames that the converter does not know travel inside the metadata, under
 * QMUnknownID3Tags.
 */
#include "framework/formats/QMid3Converter.h"

#include "framework/formats/Artwork.h"
#include "framework/model/QMMarkerList.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Judge.h"

#include <QBuffer>
#include <QImage>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <random>

using testing::HasSubstr;

namespace {

QImage picture() {
    // The width of 9 is what the test with ffprobe looks for in its output.
    QImage image(9, 7, QImage::Format_RGB32);
    image.fill(Qt::darkCyan);
    return image;
}

/// Returns a moment of MP3 sound without a tag.
QByteArray frames() {
    // Without the tag and the Xing frame, the output can be put straight behind a tag made by the
    // converter.
    return outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "sine=d=0.2", "-id3v2_version", "0",
                               "-write_xing", "0", "-f", "mp3", "-"});
}

class QMid3ConverterTest : public testing::Test {
protected:
    QTemporaryDir folder;
    QString path = folder.filePath("a.mp3");
    QMid3Converter converter;
};

// The texts demand different encodings: Greek, Japanese and the euro sign do not fit into Latin-1,
// and the note needs two units in UTF-16. The line break must survive too.
const QVariantMap Tags = {{"QMTitle", "Ελληνικά"},       {"QMArtist", "日本語 🎵"}, {"QMAlbum", "Café €"},
                          {"QMComment", "Zwei\nZeilen"}, {"QMYear", "2021-05-03"},  {"QMTrack", "3/12"},
                          {"QMLyrics", "Ла ла"},         {"QMBeats", "120"},        {"QMGrouping", "G"},
                          {"QMGenre", "Polka-Techno"},   {"QMISRC", "QM0123456789"}};

} // namespace

TEST_F(QMid3ConverterTest, WritesTagsThatOtherProgramsRead) {
    const QByteArray sound = frames();
    for (const int version : {2, 3, 4}) {
        SCOPED_TRACE(version);
        QVariantMap metadata = Tags;
        metadata["QMArtwork"] = picture();
        converter.setVersion(version);
        ASSERT_TRUE(platform::writeFile(path, converter.dataFromTags(metadata) + sound));

        const QByteArray probed = outputOf(
            "ffprobe", {"-v", "error", "-show_entries", "format_tags:stream=width", "-of", "compact", path});
        // Parts of the output are enough, because version 2 keeps only the year: "date=2021" is
        // found in a full date as well.
        for (const char *expected : {"title=Ελληνικά", "artist=日本語 🎵", "album=Café €",
                                     "genre=Polka-Techno", "track=3/12", "date=2021", "width=9"})
            EXPECT_THAT(probed.toStdString(), HasSubstr(expected));

        // Mutagen translates the short frame names of version 2 to the later ones, so one script
        // serves all three versions. It reads what the call of ffprobe above does not cover, such
        // as lyrics, beats and the type of the picture.
        const QByteArray script = R"(
import sys, mutagen.id3
tags = mutagen.id3.ID3(sys.argv[1])
print(tags.getall('COMM')[0].text[0], tags.getall('USLT')[0].text, tags['TBPM'].text[0],
      len(tags.getall('APIC')[0].data) > 50, tags.getall('APIC')[0].mime, tags['TENC'].text[0]))";
        EXPECT_EQ(outputOf("/usr/bin/python3", {"-c", script, path}).toStdString(),
                  "Zwei\nZeilen Ла ла 120 True image/png Velmora Pro\n");
    }
}

TEST_F(QMid3ConverterTest, ReadsTagsOfOtherProgramsAndKeepsWhatItDoesNotKnow) {
    // Only 3 and 4, as ffmpeg writes no tags of version 2.
    for (const char *version : {"3", "4"}) {
        SCOPED_TRACE(version);
        outputOf("ffmpeg", {"-v", "error", "-y", "-f", "lavfi", "-i", "sine=d=1", "-id3v2_version", version,
                            "-metadata", "title=雨", "-metadata", "date=2020", "-metadata", "mood=calm",
                            "-write_xing", "0", path});
        const QVariantMap metadata = converter.tagsFromData(platform::readFile(path).value());
        // Reading has set the version, so the tag written below has the same one as the file.
        EXPECT_EQ(converter.version(), version[0] - '0');
        EXPECT_EQ(metadata["QMTitle"], "雨");
        EXPECT_EQ(metadata["QMYear"], "2020");
        // "mood" has no key of its own here. It can get into the new file only by way of the
        // unknown tags in `metadata`.
        ASSERT_TRUE(platform::writeFile(path, converter.dataFromTags(metadata) + frames()));
        EXPECT_THAT(outputOf("ffprobe", {"-v", "error", "-show_entries", "format_tags", path}).toStdString(),
                    HasSubstr("mood=calm"));
    }
}

TEST_F(QMid3ConverterTest, GivesBackWhatItWrites) {
    // The two lists belong together by position: "Rock" is the genre with the number 17.
    platform::UserDefaults::standard().setValue("QMGenreList", QVariantList{"Blues", "Rock"});
    platform::UserDefaults::standard().setValue("QMIndexList", QVariantList{0, 17});
    // The second position does not fit into 32 bits. The cast is needed because shifting a plain
    // int by 40 is undefined.
    const QMMarkerList::Markers markers = {{"Α", 5, 0}, {"B", int64_t(1) << 40, 3}};
    QVariantMap metadata = Tags;
    metadata["QMGenre"] = "Rock";
    metadata["QMMarkerList"] = platform::archivedValue(std::make_shared<QMMarkerList>(markers));
    metadata["QMOriginalSampleRate"] = 48000.5;
    metadata["QMArtwork"] = picture();
    for (const int version : {2, 3, 4}) {
        SCOPED_TRACE(version);
        converter.setVersion(version);
        const QByteArray bytes = converter.dataFromTags(metadata);
        QVariantMap back = converter.tagsFromData(bytes);
        // The converter adds its own name as the encoder. It is taken out because `metadata` has
        // no such entry to compare with.
        EXPECT_EQ(back.take("QMEncoder"), "Velmora Pro");
        back.remove("QMUnknownID3Tags");
        // Compares the markers themselves, not their archived form.
        const auto list = platform::archivedObject<QMMarkerList>(back.take("QMMarkerList"));
        ASSERT_TRUE(list);
        EXPECT_EQ(list->markers(), markers);
        // Version 2 stores the year without month and day, so this entry cannot go through the
        // comparison below.
        EXPECT_EQ(back.take("QMYear").toString(), version == 2 ? "2021" : "2021-05-03");
        for (auto entry = back.cbegin(); entry != back.cend(); ++entry)
            EXPECT_EQ(entry.value(), metadata[entry.key()]) << entry.key().toStdString();
        // The two missing entries are the markers and the year, taken out above. The encoder and
        // the unknown tags were extras.
        EXPECT_EQ(back.size(), metadata.size() - 2);

        // Cuts the tag at each length from just before the picture down to 0. The results are not
        // compared; reading merely has to survive a tag that ends anywhere.
        for (qsizetype length = bytes.indexOf("\x89PNG"); length-- > 0;)
            converter.tagsFromData(bytes.left(length));
    }
}

// Takes the length from the array, without the final zero. A QByteArray made from a plain pointer
// would end at the first "\0", and the tags below are full of them.
template <size_t Size> static QByteArray bytes(const char (&text)[Size]) { return {text, Size - 1}; }

TEST_F(QMid3ConverterTest, KeepsThePictureFileOfAnotherProgram) {
    QBuffer file;
    picture().save(&file, "JPEG");
    const QVariantMap metadata = {{"QMArtwork", artworkFromFile(file.data())}};
    // The zero ends the type of the file, 3 marks a front cover, and the next zero is an empty
    // description. The JPEG must follow byte for byte, so it may not be encoded again.
    EXPECT_TRUE(converter.dataFromTags(metadata).endsWith(bytes("image/jpeg\0\3\0") + file.data()));
}

/// Returns a tag with the given frames. Sizes below 128 are written in the same way in all versions.
static QByteArray tag(char version, char flags, const QByteArray &frames) {
    QByteArray bytes = QByteArray("ID3") + version + '\0' + flags + QByteArray(4, '\0') + frames;
    // The size has seven bits in each byte: 300 bytes of frames give 2 and 44, as 2 * 128 + 44 is
    // 300. Two bytes are enough for up to 16383.
    bytes[8] = char(frames.size() >> 7);
    bytes[9] = char(frames.size() & 0x7F);
    return bytes;
}

// Builds a frame for versions 3 and 4: name, four bytes of size, two of flags, data. A test passes
// `size` itself when the way of writing it is the point.
static QByteArray frame(const QByteArray &id, const QByteArray &data, const QByteArray &size = {}) {
    const QByteArray plain = QByteArray(3, '\0') + char(data.size());
    return id + (size.isEmpty() ? plain : size) + QByteArray(2, '\0') + data;
}

TEST_F(QMid3ConverterTest, ReadsWhatVersionsAndProgramsDoDifferently) {
    platform::UserDefaults::standard().setValue("QMGenreList", QVariantList{"Rock"});
    platform::UserDefaults::standard().setValue("QMIndexList", QVariantList{17});
    const QString longText(254, 'x');
    // With the zero for Latin-1 in front, this has 255 bytes, a size that seven-bit and plain
    // bytes write differently.
    const QByteArray longData = '\0' + longText.toLatin1();
    // A comment that a program keeps for itself, known by its description. It must not hide the
    // comment of the user.
    const QByteArray remark = frame("COMM", bytes("\0engiTunNORM\0 0000 0000 00000000000000"));
    // Some programs write plain sizes in version 4. 255 is 1, 7F in seven-bit bytes and FF in
    // plain ones, and both must work. With 50 zeros added, the size is 305, or 1, 31 in plain
    // bytes. Read as seven-bit bytes that would be 177, and the album behind it would be missed.
    const struct {
        // Flag 80 means that a zero was put after FF and has to be dropped. Version 3 gives the
        // size without that zero, here 5, and version 4 the size as stored, here 6. Flag 40
        // announces an extended header, whose six bytes after its own size must be skipped.
        QByteArray bytes;
        const char *key;
        // Two artist frames are joined by "; ", and text after a closing zero is ignored. In
        // "\00017", the first three digits are the zero for Latin-1 and 17 is the genre. For
        // "(99)Own" the written name wins, as the list has no 99.
        QString expected;
    } cases[] = {
        {tag(2, 0, bytes("TT2\0\0\3\0Hi") + bytes("TAL\0\0\2\0B")), "QMAlbum", "B"},
        {tag(2, 0, bytes("XXX\0\0\3\0Hi") + bytes("TT2\0\0\2\0B")), "QMTitle", "B"},
        {tag(4, 0, frame("TIT2", longData, bytes("\0\0\1\x7F"))), "QMTitle", longText},
        {tag(4, 0, frame("TIT2", longData, bytes("\0\0\0\xFF"))), "QMTitle", longText},
        {tag(4, 0,
             frame("TIT2", longData + QByteArray(50, '\0'), bytes("\0\0\1\x31")) + frame("TALB", "\3B")),
         "QMAlbum", "B"},
        {tag(3, 0, frame("TIT2", bytes("\1\xFE\xFF\x03\x91"))), "QMTitle", "Α"},
        {tag(3, 0, frame("TPE1", bytes("\0Anna")) + frame("TPE1", bytes("\0Bert"))), "QMArtist",
         "Anna; Bert"},
        {tag(3, 0, frame("TIT2", bytes("\1\xFF\xFE\x91\x03\0\0zz"))), "QMTitle", "Α"},
        {tag(4, 0, frame("TIT2", bytes("\2\x03\x91"))), "QMTitle", "Α"},
        {tag(4, 0, frame("TIT2", bytes("\3\xCE\x91"))), "QMTitle", "Α"},
        {tag(3, '\x80', frame("TIT2", bytes("\1\xFF\0\xFE\x91\x03"), bytes("\0\0\0\5"))), "QMTitle", "Α"},
        {tag(4, '\x80', frame("TIT2", bytes("\1\xFF\0\xFE\x91\x03"))), "QMTitle", "Α"},
        {tag(3, '\x40', bytes("\0\0\0\6\0\0\0\0\0\0") + frame("TIT2", bytes("\0Hi"))), "QMTitle", "Hi"},
        {tag(3, 0, frame("COMM", bytes("\0eng\0Mine")) + remark), "QMComment", "Mine"},
        {tag(3, 0, frame("COMM", bytes("\0engNote\0Mine")) + remark), "QMComment", "Mine"},
        {tag(3, 0, frame("TCON", bytes("\0(17)"))), "QMGenre", "Rock"},
        {tag(4, 0, frame("TCON", bytes("\00017"))), "QMGenre", "Rock"},
        {tag(3, 0, frame("TCON", bytes("\0(99)Own"))), "QMGenre", "Own"},
        {tag(3, 0, frame("WOAS", bytes("http://a.b\0"))), "QMPodcastURL", "http://a.b"},
    };
    // The tags are binary, so a failure shows them with percent signs.
    for (const auto &[bytes, key, expected] : cases)
        EXPECT_EQ(converter.tagsFromData(bytes)[key].toString(), expected)
            << bytes.toPercentEncoding().toStdString();

    // Puts a new comment next to the remark of the other program. Both use the same kind of frame,
    // and replacing one must not remove the other.
    const QVariantMap commented = {
        {"QMComment", "New"},
        {"QMUnknownID3Tags", converter.tagsFromData(tag(3, 0, remark))["QMUnknownID3Tags"]}};
    EXPECT_TRUE(converter.dataFromTags(commented).contains("iTunNORM"));
}

TEST_F(QMid3ConverterTest, LeavesWhatIsNotChanged) {
    const auto changed = [&](const QByteArray &tag, const char *key, const char *value, int version) {
        QVariantMap metadata = converter.tagsFromData(tag);
        metadata[key] = value;
        // Must follow tagsFromData, which sets the version to that of the tag it has read.
        converter.setVersion(version);
        return converter.dataFromTags(metadata);
    };
    const QByteArray lyrics = frame("USLT", bytes("\0deu\0La la")),
                     own = frame("TXXX", bytes("\3Mood\0\xCE\x91"));
    // The sizes count the data only: 7 for a zero, "Mood", another zero and "A". Both frames are
    // searched for as one piece, so they must also stay side by side.
    const QByteArray old = bytes("TXX\0\0\7\0Mood\0A") + bytes("XYZ\0\0\3abc");
    EXPECT_TRUE(changed(tag(2, 0, old + bytes("TT2\0\0\3\0Hi")), "QMTitle", "B", 2).contains(old));
    EXPECT_TRUE(changed(tag(3, 0, lyrics), "QMTitle", "B", 3).contains(lyrics));
    // Only the text changes. The language of the old frame stays, and is not replaced by a
    // standard one.
    EXPECT_TRUE(changed(tag(3, 0, lyrics), "QMLyrics", "So", 3).contains(bytes("deu\0So\0")));
    EXPECT_TRUE(changed(tag(4, 0, own), "QMTitle", "B", 4).contains(own));
    // The encoding changes from 3, UTF-8, to 1, UTF-16. Each of the two strings then needs its own
    // byte order mark, FE FF.
    EXPECT_TRUE(changed(tag(4, 0, own), "QMTitle", "B", 3)
                    .contains(bytes("\1\xFE\xFF\0M\0o\0o\0d\0\0\xFE\xFF\3\x91")))
        << "version 3 knows no UTF-8";

    // Version 3 has a single frame for all people involved.
    const QByteArray engineer = bytes("\3engineer\0Otto"), violin = bytes("\3violin\0\xC3\x85sa"),
                     old3 = bytes("\0engineer\0Otto");
    // The engineer and the violin come from two frames and end up one after the other in a single
    // list. The Swedish letter, two bytes in UTF-8, fits into Latin-1 as C5.
    EXPECT_TRUE(changed(tag(4, 0, frame("TIPL", engineer) + frame("TMCL", violin)), "QMTitle", "B", 3)
                    .contains(frame("IPLS", bytes("\0engineer\0Otto\0violin\0\xC5sa"))));
    // Nothing in the old list tells musicians from other people, so all of it goes into TIPL.
    EXPECT_TRUE(changed(tag(3, 0, frame("IPLS", old3)), "QMTitle", "B", 4).contains(frame("TIPL", old3)));

    // Reading joins the two artists into one text. As long as nobody changes it, they must be
    // written as two frames again, not as one.
    for (const QByteArray &several :
         {frame("TPE1", bytes("\0Anna")) + frame("TPE1", bytes("\0Bert")),
          frame("COMM", bytes("\0eng\0Mine")) + frame("COMM", bytes("\0engOther\0A"))})
        EXPECT_TRUE(changed(tag(3, 0, several), "QMTitle", "B", 3).contains(several));
    // A changed artist stands for all the old ones, so only one frame may remain.
    EXPECT_EQ(changed(tag(3, 0, frame("TPE1", bytes("\0Anna")) + frame("TPE1", bytes("\0Bert"))), "QMArtist",
                      "Carl", 3)
                  .count("TPE1"),
              1);

    // When a tag contains two titles, a change replaces both.
    const QByteArray twice = tag(3, 0, frame("TIT2", bytes("\0Long")) + frame("TIT2", bytes("\0Longer")));
    EXPECT_EQ(converter.tagsFromData(changed(twice, "QMTitle", "B", 3))["QMTitle"], "B");
    // An empty value removes the title, and no old frame may show up in its place.
    EXPECT_FALSE(converter.tagsFromData(changed(twice, "QMTitle", "", 3)).contains("QMTitle"));
}

TEST_F(QMid3ConverterTest, BearsDamagedTags) {
    QVariantMap metadata = Tags;
    metadata["QMMarkerList"] =
        platform::archivedValue(std::make_shared<QMMarkerList>(QMMarkerList::Markers{{"A", 5}, {"B", 9000}}));
    metadata["QMOriginalSampleRate"] = 8000;
    metadata["QMArtwork"] = picture();
    // Without a seed, the numbers are the same in each run, so a failure can be repeated.
    std::mt19937 random;
    for (int round = 0; round < 3000; round++) {
        converter.setVersion(2 + round % 3);
        QByteArray bytes = converter.dataFromTags(metadata);
        // Between 1 and 20 bytes are damaged, to have tags that are nearly intact as well as badly
        // broken ones.
        for (int fault = 0; fault < 1 + round % 20; fault++)
            bytes[qsizetype(10 + random() % size_t(bytes.size() - 10))] = char(random() % 2 ? random() : 0);
        const QVariantMap told = converter.tagsFromData(bytes);
        // Changes only every third round, so within nine rounds each version read meets each
        // version written. It has to be set again because reading may have changed it.
        converter.setVersion(2 + round / 3 % 3);
        converter.setNewSound(round % 2);
        // Nothing is compared: metadata from a damaged tag just have to be written without a
        // crash.
        converter.dataFromTags(told);
    }
}

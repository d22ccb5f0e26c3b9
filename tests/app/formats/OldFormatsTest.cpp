/// AU and Sound Designer II, which few programs write any more.

#include "app/formats/QMAUFormat.h"
#include "app/formats/QMSoundDesignerFormat.h"
#include "platform/system/Files.h"
#include "tests/app/formats/FormatTest.h"

#include <QDataStream>
#include <QDir>
#include <random>
#include <sys/xattr.h>

using platform::fourChars;
using platform::writeFile;

namespace {

struct AuTest : FormatTest<QMAUFormat> {};

// A resource goes by its four-letter type and a signed number. The fixed widths matter, as
// forkWith() writes these fields straight into the fork.
struct Resource {
    quint32 type;
    qint16 number;
    QByteArray data;
};

// QDataStream writes big-endian by default, in the exact width of each type, so callers must cast
// their numbers to the width that the format asks for. Byte arrays are joined with + instead,
// because the stream would put a length of four bytes before them.
template <class... Fields> QByteArray bytesOf(const Fields &...fields) {
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    (stream << ... << fields);
    return bytes;
}

// Puts the length into one byte before the letters, so they may be 255 at most: "2" becomes the
// bytes 01 32.
QByteArray text(const QByteArray &letters) { return char(letters.size()) + letters; }

// The size counts the content alone. Content of odd length gets a zero byte after it, which the
// size leaves out, so that the next chunk starts at an even place.
QByteArray chunk(const char *name, const QByteArray &content) {
    return name + bytesOf(quint32(content.size())) + content + QByteArray(content.size() % 2, '\0');
}

/// Returns a resource fork: the data, and a map with a list of types, each with a list of its resources.
QByteArray forkWith(const std::vector<Resource> &resources) {
    QByteArray data, types, lists;
    for (const Resource &resource : resources) {
        // The 0 is the number of resources of this type less one: each resource gets a type entry
        // of its own, even where types repeat. The offset counts from the start of the type list,
        // past the count (2 bytes), the entries (8 each) and the lists so far (12 each). With four
        // resources the lists are at 34, 46, 58 and 70.
        types += bytesOf(resource.type, quint16(0), quint16(2 + 8 * resources.size() + lists.size()));
        // The -1 says that the resource has no name. The offset of the data counts from the start
        // of the data part, so it must be taken before the data grows below.
        lists += bytesOf(resource.number, qint16(-1), quint32(data.size()), quint32(0));
        data += bytesOf(quint32(resource.data.size())) + resource.data;
    }
    // The type list begins 28 bytes into the map, after 24 empty bytes and the two offsets. Its
    // count is stored less one, so there must be at least one resource.
    const QByteArray map = QByteArray(24, 0) + bytesOf(quint16(28), quint16(0)) +
                           bytesOf(quint16(resources.size() - 1)) + types + lists;
    constexpr quint32 Start = 256;
    const QByteArray head =
        bytesOf(Start, quint32(Start + data.size()), quint32(data.size()), quint32(map.size()));
    return head.leftJustified(Start, '\0') + data + map;
}

/// Returns the content of the file beside another one in which unpacked archives keep its fork.
QByteArray wrapped(const QByteArray &fork) {
    // The header takes 4 + 4 + 16 + 2 + 12 = 38 bytes, which is the offset that its single entry
    // gives. Entry 2 is the resource fork.
    return bytesOf(quint32(0x00051607), quint32(0x00020000)) + QByteArray(16, 0) +
           bytesOf(quint16(1), quint32(2), quint32(38), quint32(fork.size())) + fork;
}

struct SoundDesignerTest : FormatTest<QMSoundDesignerFormat> {
    static std::vector<Resource> format(const char *bytes, const char *rate, const char *channels) {
        // Size of a sample in bytes, rate and number of channels are kept as text, which lets the
        // tests pass words that are no numbers.
        constexpr quint32 Text = fourChars("STR ");
        return {{Text, 1000, text(bytes)}, {Text, 1001, text(rate)}, {Text, 1002, text(channels)}};
    }
    const QString beside = folder.filePath("._original.sd2");
};

} // namespace

TEST_F(AuTest, KeepsEverySample) { keepsEverySample("au", "au"); }

TEST_F(AuTest, KeepsTextsInItsHeader) {
    outputOf("sox",
             {"-n", "-r", "8000", "-b", "16", "--comment", "Made by hand", original, "synth", "1", "noise"});
    const QByteArray before = samplesOf(original);
    const Result<Tracks> tracks = open(original);
    ASSERT_TRUE(tracks);
    metadata["QMTitle"] = "Τίτλος";
    metadata["QMComment"] = "Two\nlines";
    // A copy, because open() fills metadata again in the loop below.
    const QVariantMap tags = metadata;
    // Source and target are the same file. The tracks were opened before this change, and saving
    // them afterwards must still give the old samples.
    ASSERT_TRUE(QMAUFormat().setMetadata(metadata, original, original, *task));
    ASSERT_TRUE(save(*tracks));
    for (const QString &path : {original, saved}) {
        EXPECT_EQ(samplesOf(path), before);
        EXPECT_THAT(tagsOf(path), testing::HasSubstr("title=Τίτλος"));
        EXPECT_TRUE(platform::readFile(path)->contains("Made by hand"));
        ASSERT_TRUE(open(path));
        for (const char *key : {"QMTitle", "QMComment"})
            EXPECT_EQ(metadata[key], tags[key]);
    }
}

TEST_F(SoundDesignerTest, OpensWhatOtherProgramsWrite) {
    const QString wave = folder.filePath("sound.wav");
    for (const char *bits : {"16", "24"}) {
        outputOf("sox", {"-V1", "-n", "-b", bits, "-r", "48000", "-c", "2", wave, "synth", "0.7", "noise"});
        // The fork comes from another program here, so this test doesn't rest on forkWith().
        outputOf("sndfile-convert", {wave, original});
        const Result<Tracks> tracks = open(original);
        ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
        EXPECT_EQ(metadata["QMBitdepth"], QByteArray(bits).toInt());
        EXPECT_EQ(tracks->front()->sound()->quality().rate(), 48000);
        // A float holds 24-bit samples exactly, so both depths can be compared without a
        // tolerance.
        EXPECT_EQ(floatsOf(*tracks->front()), samplesOf(wave, {"-e", "float", "-b", "32"}));
    }
}

TEST_F(SoundDesignerTest, FindsTheForkAndItsMarkers) {
    const QByteArray marker = bytesOf(quint16(1), qint16(1), quint32(5), quint16(4)) + "Name";
    const QByteArray colors = chunk("APPL", "VLII" + chunk("mcol", bytesOf(quint16(1), qint16(341))));
    std::vector<Resource> resources = format("2", "44100.00", "1");
    // The four bytes at the end are too short for the header of a chunk, and the markers before
    // them must still be found.
    resources.push_back({fourChars("VLII"), 128, chunk("MARK", marker) + colors + "rest"});
    const QByteArray fork = forkWith(resources);
    // 200 bytes, at 2 bytes for each sample and one channel, make the 100 frames expected below.
    ASSERT_TRUE(writeFile(original, QByteArray(200, '\1')));
    QDir(folder.path()).mkdir("__MACOSX");
    QDir(folder.path()).mkdir(".AppleDouble");
    for (const char *place : {"._original.sd2", "__MACOSX/._original.sd2", ".AppleDouble/original.sd2"})
        for (const QByteArray &file : {fork, wrapped(fork)}) {
            SCOPED_TRACE(place);
            const QString path = folder.filePath(place);
            ASSERT_TRUE(writeFile(path, file));
            const Result<Tracks> tracks = open(original);
            ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
            EXPECT_EQ(tracks->front()->sound()->length(), 100);
            EXPECT_EQ(markers(), QMMarkerList::Markers({{"Name", 5, 2}}));
            // Otherwise the next round could find this fork instead of its own, and the last check
            // needs a folder without forks.
            QFile::remove(path);
        }
    EXPECT_THAT(open(original).error().text.toStdString(), testing::HasSubstr("Import Raw Data"));
}

TEST_F(SoundDesignerTest, RefusesWhatCannotBe) {
    ASSERT_TRUE(writeFile(original, QByteArray(1200, '\1')));
    const struct {
        const char *bytes, *rate, *channels;
        // The first two cases are at the limits that still open: 1 and 4 bytes, rates of 1000 and
        // 1000000, 4 channels. The others miss in one value each.
        bool opens;
    } cases[] = {{"1", "1000000", "4", true}, {"4", "1000", "1", true},  {"5", "44100", "2", false},
                 {"2", "999", "2", false},    {"2", "nan", "2", false},  {"2", "44100", "0", false},
                 {"", "44100", "2", false},   {"2", "44100", "5", false}};
    for (const auto &[bytes, rate, channels, opens] : cases) {
        ASSERT_TRUE(writeFile(beside, forkWith(format(bytes, rate, channels))));
        EXPECT_EQ(bool(open(original)), opens) << bytes << ' ' << rate << ' ' << channels;
    }
    // The default seed gives the same damage in each run, so a failure can be repeated.
    std::mt19937 random;
    const QByteArray fork = forkWith(format("2", "44100", "2"));
    for (int i = 0; i < 200; i++) {
        // A third of the forks are cut at a random length, which can be 0.
        QByteArray damaged = fork.left(i % 3 ? fork.size() : qsizetype(random() % size_t(fork.size())));
        // Odd rounds change bytes anywhere, even rounds the last 80, which lie in the map of 90
        // bytes (30 + 3 * 8 + 3 * 12). An empty fork is left out, since there is no remainder by
        // 0.
        for (int fault = 0; fault < 3 && !damaged.isEmpty(); fault++)
            damaged[i % 2 ? qsizetype(random() % size_t(damaged.size()))
                          : std::max<qsizetype>(damaged.size() - 1 - qsizetype(random() % 80), 0)] =
                char(random());
        // Some damaged forks may still open, so the result is ignored: open() just has to return.
        ASSERT_TRUE(writeFile(beside, damaged));
        (void)open(original);
    }
}

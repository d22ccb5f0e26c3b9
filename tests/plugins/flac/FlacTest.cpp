#include "platform/system/Files.h"
#include "tests/support/Codec.h"

#include <QImage>
#include <gmock/gmock.h>
#include <random>

using platform::Result;
using testing::HasSubstr;

namespace {

class FlacTest : public CodecTest {
protected:
    void makeNoise(const char *bits, const char *channels = "2") {
        outputOf("sox", {"-V1", "-n", "-b", bits, "-c", channels, wave, "synth", "2", "noise"});
    }
    QByteArray decoded(const QString &path) {
        const QStringList raw = {"--force-raw-format", "--endian=little", "--sign=signed"};
        return outputOf("flac", QStringList{"-s", "-d", "-c"} + raw + QStringList{path});
    }

    const QString wave = folder.filePath("sound.wav"), flac = folder.filePath("sound.flac"),
                  again = folder.filePath("again.flac");
};

/// One that does not get smaller by being packed.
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
        makeNoise(level % 2 ? "16" : "24", level % 3 ? "2" : "1");
        convert(wave, flac, {{"QMFlacquality", level}});
        outputOf("flac", {"-s", "-t", flac});
        const QByteArray original = outputOf("sox", {wave, "-t", "raw", "-"});
        EXPECT_TRUE(decoded(flac) == original);
        convert(flac, again);
        EXPECT_TRUE(decoded(again) == original);
    }
}

TEST_F(FlacTest, KeepsTagsAndCoversOfAnySize) {
    makeNoise("16");
    ASSERT_TRUE(platform::writeFile(folder.filePath("tags"),
                                    "title=Τίτλος\nARTIST=日本語 🎵\nARTIST=Another\nYEAR=1999\n"
                                    "DATE=2001\nMUSICBRAINZ_TRACKID=1234\n"
                                    "REPLAYGAIN_TRACK_GAIN=-3 dB\nCREATOR=Someone"));
    ASSERT_TRUE(noise(30).save(folder.filePath("cover.jpg")));
    outputOf("flac", {"-s", "-f", "--picture", folder.filePath("cover.jpg"), "-o", flac, wave});
    outputOf("metaflac", {"--no-utf8-convert", "--import-tags-from", folder.filePath("tags"), flac});
    convert(flac, again);
    EXPECT_EQ(metadata["QMTitle"], "Τίτλος");
    EXPECT_EQ(metadata["QMYear"], "2001");
    outputOf("metaflac", {"--export-picture-to", folder.filePath("cover"), again});
    EXPECT_TRUE(platform::readFile(folder.filePath("cover")).value() ==
                platform::readFile(folder.filePath("cover.jpg")).value());
    EXPECT_EQ(outputOf("metaflac", {"--no-utf8-convert", "--export-tags-to=-", again}).toStdString(),
              "CREATOR=Velmora Pro\nTITLE=Τίτλος\nARTIST=日本語 🎵\nDATE=2001\nARTIST=Another\n"
              "MUSICBRAINZ_TRACKID=1234\n");

    const QImage big = noise(2600); // 20 MB as a PNG file
    convert(wave, flac, {{"QMArtwork", big}});
    outputOf("flac", {"-s", "-t", flac});
    ASSERT_TRUE(open(flac));
    EXPECT_EQ(metadata["QMArtwork"].value<QImage>().size(), big.size());
}

TEST_F(FlacTest, ReadsFramesOfAnyLength) {
    makeNoise("24", "8");
    outputOf("flac", {"-s", "--lax", "-b", "65535", "-o", flac, wave});
    const Result<Tracks> tracks = open(flac);
    ASSERT_TRUE(tracks);
    EXPECT_EQ(tracks->front()->sound()->length(), 96000);
}

TEST_F(FlacTest, OpensWhatIsLeftOfADamagedFile) {
    makeNoise("16");
    outputOf("flac", {"-s", "-o", flac, wave});
    const QByteArray whole = platform::readFile(flac).value();
    const auto lengthOf = [&](const QByteArray &bytes) {
        EXPECT_TRUE(platform::writeFile(again, bytes));
        const Result<Tracks> tracks = open(again);
        return tracks ? tracks->front()->sound()->length() : -1;
    };
    EXPECT_GT(lengthOf(whole.left(whole.size() / 2)), 30000);
    EXPECT_EQ(lengthOf(whole.left(8192)), -1) << "no frame is there";
    EXPECT_EQ(lengthOf({}), -1);
    std::mt19937 random;
    for (int i = 0; i < 30; i++) {
        QByteArray bytes = whole;
        for (int fault = 0; fault <= i; fault++)
            bytes[qsizetype(random() % size_t(i % 2 ? 200 : bytes.size()))] = char(random());
        EXPECT_LE(lengthOf(bytes), 100000);
    }
}

TEST_F(FlacTest, TellsWhenTheDiskIsFull) {
    const std::vector<float> samples(48000);
    const auto writer = formatOf(flac)->writer();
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

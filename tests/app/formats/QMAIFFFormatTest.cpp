/*
 * Sends sound through the reader, the writer and the tag changes of QMAIFFFormat and compares the
 * results with those of other programs. Most tests make a file with ffmpeg or sox, open() it,
 * which fills the fixture's metadata, and save() it again. What a test puts into metadata before
 * save() therefore steers the writing, and a later open() brings in the values of the file. Two
 * tests call the writer directly, to stop at its size limit or in the middle of a recording. The
 * last one needs no file and compares the numbers of ten bytes that hold sample rates.
 */
#include "app/formats/QMAIFFFormat.h"

#include "app/formats/ExtendedNumber.h"
#include "app/formats/QMAIFFWriter.h"
#include "app/formats/QMWaveFormat.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/system/Files.h"
#include "tests/app/formats/FormatTest.h"

#include <QtEndian>
#include <cerrno>
#include <cmath>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

using QMAIFFFormatTest = FormatTest<QMAIFFFormat>;

TEST_F(QMAIFFFormatTest, KeepsEverySampleAlsoByWayOfWav) {
    const QString wave = folder.filePath("between.wav"), back = folder.filePath("back.aiff");
    keepsEverySample("aiff", "aifc", [&] {
        // Both files are compared as signed 32-bit integers, as their own encodings may differ.
        const QStringList alike = {"-e", "signed", "-b", "32"};
        const auto tracks = open(original);
        metadata["QMWaveCodecID"] = metadata["QMCodecID"]; // otherwise the WAV file has linear samples
        ASSERT_TRUE(save(*tracks, wave, QMWaveFormat()));
        EXPECT_TRUE(samplesOf(wave, alike) == samplesOf(original, alike));
        // The way back starts from the WAV file, so a loss in either direction shows in the
        // comparison with the original.
        ASSERT_TRUE(save(*open(wave, QMWaveFormat()), back, QMAIFFFormat()));
        EXPECT_TRUE(samplesOf(back) == samplesOf(original));
    });
}

TEST_F(QMAIFFFormatTest, ReadsWhatOtherProgramsWrite) {
    const QString longerThanABlock = "13"; // so long that packets continue from the block before
    for (const QString codec : {"pcm_s16be", "pcm_s16le", "pcm_s24be", "pcm_s32be", "pcm_f32be", "pcm_f64be",
                                "pcm_alaw", "pcm_mulaw", "adpcm_ima_qt"}) {
        SCOPED_TRACE(codec.toStdString());
        const QString seconds = codec.startsWith("adpcm") ? longerThanABlock : "1";
        outputOf("ffmpeg",
                 {"-v", "error", "-y", "-f", "lavfi", "-i", "aevalsrc=sin(t*t*900)|cos(t*99):d=" + seconds,
                  "-c:a", codec, "-metadata", "title=Title", "-metadata", "author=Someone", original});
        const auto tracks = open(original);
        ASSERT_TRUE(tracks);
        EXPECT_TRUE(floatsOf(*tracks->front()) == decoded(original));
        EXPECT_EQ(metadata["QMTitle"], "Title");
        EXPECT_EQ(metadata["QMArtist"], "Someone");
    }
}

TEST_F(QMAIFFFormatTest, ReadsNamesInOldEncodings) {
    outputOf("ffmpeg", {"-v", "error", "-y", "-f", "lavfi", "-i", "anoisesrc=d=1", "-metadata",
                        "author=Bj?rk", original});
    const QByteArray file = *platform::readFile(original);
    for (const char *name : {"Bj\xF6rk", "Bj\x9Ark"}) { // Latin-1, and Mac OS Roman
        // The new name has five bytes like the old one, so the sizes in the file stay right.
        ASSERT_TRUE(platform::writeFile(original, QByteArray(file).replace("Bj?rk", name)));
        ASSERT_TRUE(open(original));
        EXPECT_EQ(metadata["QMArtist"], "Björk");
    }
}

TEST_F(QMAIFFFormatTest, KeepsSamplesOfFourBits) {
    outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "aevalsrc=0.5*sin(t*2000)|0.3*sin(t*900):d=1",
                        "-c:a", "adpcm_ima_qt", original});
    // Four-bit samples are decoded and encoded anew here, which can't give back the same values.
    // The test therefore asks for equal facts and lengths, and for samples that are close.
    openAndSave();
    EXPECT_EQ(factsOf(saved), factsOf(original));
    const QByteArray before = decoded(original), after = decoded(saved);
    ASSERT_EQ(after.size(), before.size());
    const auto *a = reinterpret_cast<const float *>(before.data()),
               *b = reinterpret_cast<const float *>(after.data());
    float most = 0;
    // The arrays hold bytes, and a float has four of them.
    for (qsizetype i = 0; i < before.size() / 4; i++)
        most = std::max(most, std::abs(a[i] - b[i]));
    EXPECT_LT(most, 0.02F);
}

TEST_F(QMAIFFFormatTest, GoesByTheNameWhereThatFixesTheWidth) {
    const std::pair<QStringList, const char *> cases[] = {
        {{"-b", "24"}, "in24"}, {{"-b", "32"}, "in32"}, {{"-b", "32", "-e", "float"}, "fl32"}};
    for (const auto &[encoding, name] : cases) {
        SCOPED_TRACE(name);
        outputOf("sox", QStringList{"-V1", "-n"} + encoding +
                            QStringList{"-t", "aifc", original, "synth", "0.1", "noise"});
        QByteArray file = *platform::readFile(original);
        // Skips the name and the size of the chunk. In its content, 2 bytes of channels and 4 of
        // frames put the sample width at 6, and the rate of 10 bytes after it puts the name of the
        // encoding at 18.
        const qsizetype format = file.indexOf("COMM") + 8;
        // Now the width of 16 contradicts the name, and samples read in 16 bits would come out as
        // noise of the wrong length.
        qToBigEndian(qint16(16), file.data() + format + 6);
        std::copy_n(name, 4, file.data() + format + 18);
        ASSERT_TRUE(platform::writeFile(original, file));
        const auto tracks = open(original);
        ASSERT_TRUE(tracks);
        EXPECT_TRUE(floatsOf(*tracks->front()) == decoded(original));
    }
}

TEST_F(QMAIFFFormatTest, KeepsTheSpeakersOfWavFiles) {
    const QString wave = folder.filePath("speakers.wav"), back = folder.filePath("back.wav");
    for (const char *layout : {"5.1", "5.1(side)", "7.1", "quad", "2.1"}) {
        SCOPED_TRACE(layout);
        outputOf("ffmpeg", {"-v", "error", "-y", "-f", "lavfi", "-i",
                            QString("anoisesrc=d=0.1:r=48000,aformat=channel_layouts=%1").arg(layout), wave});
        ASSERT_TRUE(save(*open(wave, QMWaveFormat())));
        EXPECT_EQ(channelsOf(saved), channelsOf(wave));
        // AIFF has big-endian samples and WAV little-endian ones, so one order is asked for before
        // the bytes are compared.
        EXPECT_TRUE(samplesOf(saved, {"-L"}) == samplesOf(wave));
        ASSERT_TRUE(save(*open(saved), back, QMWaveFormat()));
        EXPECT_EQ(channelsOf(back), channelsOf(wave));
    }
}

TEST_F(QMAIFFFormatTest, MakesPairsOfChannels) {
    // Each number is the type of one track, in order. Three channels give a pair and a single one,
    // {0, 6}; six give two pairs and two single ones, {0, 1, 6, 7}.
    const std::pair<const char *, std::vector<int>> cases[] = {
        {"1", {2}}, {"2", {0}}, {"3", {0, 6}}, {"4", {0, 1}}, {"5", {0, 1, 6}}, {"6", {0, 1, 6, 7}}};
    for (const auto &[channels, types] : cases) {
        outputOf("sox", {"-V1", "-n", "-c", channels, original, "synth", "0.1", "sine"});
        std::vector<int> found;
        const Tracks tracks = open(original).value();
        for (const auto &track : tracks)
            found.push_back(track->metadata()->value("type").toInt());
        EXPECT_EQ(found, types);
    }
}

TEST_F(QMAIFFFormatTest, KeepsMarkersAndTags) {
    keepsMarkersAndTags([&] {
        // Another library reads the ID3 tag here: TIT2 is the title, TCOM the composer and APIC
        // the picture. Without a picture the index [0] raises an error, so the third assertion
        // also covers a missing frame.
        outputOf("/usr/bin/python3", {"-c", R"(
import sys, mutagen.aiff
file = mutagen.aiff.AIFF(sys.argv[1])
assert (file.tags['TIT2'].text, file.tags['TCOM'].text) == (['Τίτλος'], ['Someone']), file.tags
assert file.tags.getall('APIC')[0].data
assert (file.info.channels, file.info.sample_rate, file.info.bits_per_sample) == (1, 44100, 8))",
                                      saved});
    });
}

TEST_F(QMAIFFFormatTest, KeepsChapters) { keepsChapters(); }

TEST_F(QMAIFFFormatTest, ChangesTagsWithoutTouchingTheSamples) {
    for (const char *codec : {"pcm_s32be", "adpcm_ima_qt"}) {
        SCOPED_TRACE(codec);
        outputOf("ffmpeg", {"-v", "error", "-y", "-f", "lavfi", "-i", "anoisesrc=d=1", "-metadata",
                            "title=Old", "-c:a", codec, original});
        changesTagsAlone();
    }
}

TEST_F(QMAIFFFormatTest, MovesMarkersWithTheRate) {
    // Halving the rate halves the 480000 frames, and the marker has to move from 2000 to 1000 to
    // stay at the same moment.
    metadata = {{"QMResample", true},
                {"QMResampleRate", 24000.0},
                {"QMMarkerList", platform::archivedValue(
                                     std::make_shared<QMMarkerList>(QMMarkerList::Markers{{"A", 2000}}))}};
    ASSERT_TRUE(save({silence({48000, 4, 2}, 480'000)}));
    EXPECT_EQ(outputOf("soxi", {"-s", saved}).trimmed(), "240000");
    ASSERT_TRUE(open(saved));
    EXPECT_EQ(markers()[0].position, 1000);
}

/// Writes silence as a hole in the file, which takes no room on the disk.
class LongAiffWriter : public QMAIFFWriter {
public:
    // Moves the place of writing forward. The bytes passed over read as zeros once something is
    // written behind them.
    void writeSilence(int64_t bytes) { file().SetMarker(bytes, CStream::Relative); }
};

TEST_F(QMAIFFFormatTest, EndsAWholeFileWhereItCannotGetLonger) {
    metadata = tags();
    const std::vector<float> second(48000, 0.5F);
    LongAiffWriter writer;
    int64_t blockBytes = 1 << 20;
    ASSERT_TRUE(writer.startWriteFile(saved, metadata));
    ASSERT_TRUE(writer.startWriteData(0, {48000, 4, 1}, blockBytes));
    // This ends 2 MiB below 4 GiB, the most that a 32-bit size can tell. A second takes 96000
    // bytes in 16 bits, so at most 21 more fit.
    writer.writeSilence(0xFFE00000);
    int seconds = 0;
    Result<> result;
    // The refused block isn't counted, and the file must not hold a part of it either, as the
    // number of frames is compared exactly below.
    while ((result = writer.writeBlock(second.data(), 48000 * 4)))
        seconds++;
    EXPECT_EQ(result.error().code, EFBIG);
    EXPECT_GT(seconds, 5);
    // After the refusal the writer must still be able to finish the file, with sizes and tags.
    ASSERT_TRUE(writer.endWriteData());
    ASSERT_TRUE(writer.endWrite());

    // The hole counts as sound: two bytes make one frame of its single channel.
    const int64_t frames = 0xFFE00000 / 2 + seconds * 48000;
    EXPECT_THAT(outputOf("sndfile-info", {saved}).toStdString(),
                HasSubstr("Frames      : " + std::to_string(frames)));
    EXPECT_THAT(tagsOf(saved), HasSubstr("title=Τίτλος"));
}

TEST_F(QMAIFFFormatTest, RefusesAtOnceWhatIsTooLong) {
    // So many stereo frames need 8 GiB even in 16 bits, twice what a 32-bit size can tell.
    const Result<> result = save({silence({48000, 4, 2}, int64_t(1) << 31)});
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error().code, EFBIG);
}

TEST_F(QMAIFFFormatTest, TellsOfAFileWithoutItsEnd) { tellsOfAFileWithoutItsEnd("aiff"); }

TEST_F(QMAIFFFormatTest, OpensARecordingThatWasInterrupted) {
    const std::vector<float> second(48000, 0.25F);
    QMAIFFWriter writer;
    int64_t blockBytes = 1 << 20;
    ASSERT_TRUE(writer.startWriteFile(saved, {}));
    ASSERT_TRUE(writer.startWriteData(0, {48000, 4, 1}, blockBytes));
    for (int i = 0; i < 5; i++)
        ASSERT_TRUE(writer.writeBlock(second.data(), 48000 * 4));
    // The writer is still open and neither of its end calls has run, so the file is as an
    // interruption would leave it.
    const auto tracks = open(saved);
    ASSERT_TRUE(tracks);
    // The last blocks may not have reached the file yet, hence three of the five seconds.
    EXPECT_GE(tracks->front()->sound()->length(), 3 * 48000);

    // The sizes are 0, as after an interrupted recording. A new title must not cost the sound.
    outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "anoisesrc=d=1:r=48000", original});
    QByteArray file = *platform::readFile(original);
    // The size follows the four letters of the name in both chunks.
    for (const char *id : {"FORM", "SSND"})
        std::fill_n(file.data() + file.indexOf(id) + 4, 4, '\0');
    ASSERT_TRUE(platform::writeFile(original, file));
    ASSERT_TRUE(open(original));
    ASSERT_TRUE(QMAIFFFormat().setMetadata(metadata, original, original, *task));
    EXPECT_EQ(open(original)->front()->sound()->length(), 48000);
    EXPECT_EQ(outputOf("soxi", {"-s", original}).trimmed(), "48000");
}

TEST(ExtendedNumber, IsWhatOldProcessorsCompute) {
    const auto bytes = [](const char *hex) {
        ExtendedNumber number;
        std::ranges::transform(QByteArray::fromHex(hex), number.begin(), [](char c) { return std::byte(c); });
        return number;
    };
    // Two bytes hold the sign and the exponent plus 16383, eight the mantissa with its leading 1
    // written out. 44100 is 0xAC44 with its highest bit at 15, and 16383 + 15 is 0x400E. For 8000,
    // 0x1F40 moves up by three bits to 0xFA00, with 16383 + 12 = 0x400B.
    const std::pair<double, const char *> cases[] = {
        {44100, "400eac44000000000000"},     {8000, "400bfa00000000000000"},
        {-0.1, "bffbccccccccccccd000"},      {HUGE_VAL, "7fff0000000000000000"},
        {-HUGE_VAL, "ffff0000000000000000"}, {0, "00000000000000000000"}};
    for (const auto &[number, hex] : cases) {
        EXPECT_EQ(ConvertToIeeeExtended(number), bytes(hex)) << number;
        EXPECT_EQ(ConvertFromIeeeExtended(bytes(hex)), number);
    }
    // These cases don't work in both directions and so can't be in the table: NaN is written as
    // infinity, and a negative zero loses its sign.
    EXPECT_EQ(ConvertToIeeeExtended(std::nan("")), bytes("7fff0000000000000000"));
    EXPECT_EQ(ConvertToIeeeExtended(-0.0), bytes("00000000000000000000"));
    // Reading does keep the sign of zero. The check needs signbit(), because -0.0 == 0.0.
    EXPECT_TRUE(std::signbit(ConvertFromIeeeExtended(bytes("80000000000000000000"))));
}

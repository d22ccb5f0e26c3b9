#include "framework/base/CFile.h"
#include "platform/base/FourChars.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Judge.h"

#include <QDir>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QtEndian>
#include <cerrno>
#include <gmock/gmock.h>
#include <limits>

using platform::fourChars;
using platform::readFile;

using testing::HasSubstr;

namespace {

class CFileTest : public testing::Test {
protected:
    QString path(const char *name) const { return _folder.filePath(name); }

private:
    QTemporaryDir _folder;
};

struct TemporaryFile : CFile {
    TemporaryFile() { OpenTemporaryFile(); }
    ~TemporaryFile() override { DestroyFile(); }
};

/// Writes the beginning of a 16-bit mono file up to its samples. A chunk of odd length lies before them.
void startCaf(CStream &file) {
    file.SetChunkType(CStream::WideSizes | CStream::NoPadding);
    file.SetStringType(CStream::TerminatedString);
    file << fourChars("caff") << quint16(1) << quint16(0);
    file.StartWriteChunk(fourChars("desc"));
    file << 44100.0 << fourChars("lpcm") << 0u << 2u << 1u << 1u << 16u;
    file.FinishWriteChunk();
    file.StartWriteChunk(fourChars("info"));
    file << 1u << CString("title") << CString("Song");
    file.FinishWriteChunk();
    file.StartWriteChunk(fourChars("data"));
    file << 0u;
}

} // namespace

TEST_F(CFileTest, WritesCafFilesThatOtherProgramsRead) {
    QByteArray samples;
    for (int i = 0; i < 100000; ++i)
        samples += char(qint64(i) * i >> 5);
    {
        CFile file(CFileRec(path("a.caf")), CFile::ReadWrite);
        startCaf(file);
        for (qint64 at = 0; at < samples.size(); at += 333)
            file.WriteData(samples.constData() + at, std::min<qint64>(333, samples.size() - at));
        file.FinishWriteChunk();
        file.CloseFile();
        EXPECT_EQ(file.LastError(), 0);
    }
    EXPECT_THAT(outputOf("sndfile-info", {path("a.caf")}).constData(), HasSubstr("Frames      : 50000"));
    EXPECT_EQ(outputOf("ffmpeg", {"-v", "error", "-i", path("a.caf"), "-f", "s16be", "-"}), samples);
}

TEST_F(CFileTest, WritesChunksAboveFourGigabytes) {
    const qint64 sound = 5'000'000'000;
    CFile file(CFileRec(path("big.caf")), CFile::ReadWrite);
    startCaf(file);
    file.SetMarker(sound - 2, CStream::Relative);
    file << qint16(0);
    file.FinishWriteChunk();
    file.CloseFile();
    EXPECT_EQ(file.LastError(), 0);
    EXPECT_THAT(outputOf("ffprobe", {"-v", "error", "-show_entries", "stream=duration_ts", path("big.caf")})
                    .constData(),
                HasSubstr("duration_ts=2500000000"));
}

TEST_F(CFileTest, TellsThatAChunkIsTooLongForItsSizeField) {
    CFile file(CFileRec(path("big.aif")), CFile::ReadWrite);
    file.StartWriteChunk(fourChars("SSND"));
    file.SetMarker(5'000'000'000 - 1, CStream::Relative);
    file << 'a';
    EXPECT_EQ(file.LastError(), 0);
    file.FinishWriteChunk();
    EXPECT_EQ(file.LastError(), EFBIG);

    int64_t size = 0;
    ASSERT_TRUE(file.OpenFirstChunk(fourChars("SSND"), &size));
    EXPECT_EQ(size, 5'000'000'000);
}

TEST_F(CFileTest, TellsWhenTheDiskIsFullEvenIfOnlyTheEndDidNotFit) {
    CFile file(CFileRec("/dev/full"), CFile::ReadWrite);
    file << 1;
    EXPECT_EQ(file.LastError(), 0);
    file.CloseFile();
    EXPECT_EQ(file.LastError(), ENOSPC);
}

TEST_F(CFileTest, TellsThatAPositionIsBeyondWhatAnyFileHolds) {
    CFile file(CFileRec(path("a")), CFile::ReadWrite);
    file.SetMarker(std::numeric_limits<qint64>::max() - 1);
    file << 1;
    EXPECT_EQ(file.LastError(), EFBIG);
    EXPECT_EQ(file.GetStreamLength(), 0);
}

TEST_F(CFileTest, CreatesFilesOnlyForWriting) {
    CFile missing(CFileRec(path("a.aif")), CFile::ReadOnly);
    EXPECT_FALSE(missing.IsValid());
    EXPECT_EQ(missing.LastError(), ENOENT);
    EXPECT_FALSE(QFileInfo::exists(path("a.aif")));

    CFile(CFileRec(path("a.aif")), CFile::ReadWrite) << fourChars("FORM");
    EXPECT_EQ(readFile(path("a.aif")).value(), "FORM");
    CFile(CFileRec(path("a.aif")), CFile::ReadWrite) << 'f';
    EXPECT_EQ(readFile(path("a.aif")).value(), "fORM");
}

TEST_F(CFileTest, GivesItsCodesOnlyToNewFiles) {
    for (const char *type : {"AIFF", "WAVE"}) {
        const auto code = qFromBigEndian<uint32_t>(type);
        CFile(CFileRec(path("a"), {code, fourChars("VLPR")}), CFile::ReadWrite) << 'a';
        EXPECT_EQ(CFileRec(path("a")).GetType(), fourChars("AIFF"));
    }
}

/// Random reads and writes of all sizes, by marker and by position, give the same as those on bytes in
/// memory.
TEST_F(CFileTest, ReadsWhatWasWrittenWhateverTheOrder) {
    QRandomGenerator random(1);
    QByteArray expected;
    CFile file(CFileRec(path("a")), CFile::ReadWrite);
    for (int i = 0; i < 3000; ++i) {
        const qint64 position = random.bounded(300'000);
        const qint64 length = 1 + random.bounded(i % 10 ? 300 : 100'000);
        const bool byMarker = random.bounded(3);
        if (byMarker && random.bounded(3)) // without a new marker, the file goes on where it was
            file.SetMarker(position);
        const qint64 start = byMarker ? file.GetMarker() : position;
        if (random.bounded(2)) {
            const QByteArray bytes(length, char(i));
            if (byMarker)
                file.WriteData(bytes.constData(), length);
            else
                EXPECT_TRUE(file.WriteBlock(bytes.constData(), start, length));
            if (start > expected.size())
                expected.append(start - expected.size(), '\0');
            expected.replace(start, length, bytes);
        } else {
            QByteArray bytes(length, '\0');
            byMarker ? file.ReadData(bytes.data(), length) : file.ReadBlock(bytes.data(), start, length);
            ASSERT_EQ(bytes.left(std::max<qint64>(expected.size() - start, 0)), expected.mid(start, length))
                << i;
        }
        ASSERT_EQ(file.GetStreamLength(), expected.size());
    }
    file.CloseFile();
    EXPECT_EQ(readFile(path("a")).value(), expected);
}

TEST_F(CFileTest, MakesTemporaryFilesThatOnlyTheUserReads) {
    TemporaryFile first, second;
    ASSERT_TRUE(first.IsValid());
    first << 'a';
    second << 'b';
    first.SetMarker(0);
    EXPECT_EQ(first.ReadBytes(9), "a");

    const QFileInfo file(first.GetFileRec().GetFullName());
    EXPECT_THAT(file.fileName().toStdString(), testing::MatchesRegex("Temp_Velm_[0-9]{6}.velmoratemp"));
    EXPECT_EQ(file.permissions() & 0x0077, 0);
    first.DestroyFile();
    EXPECT_FALSE(QFileInfo::exists(file.filePath()));
}

TEST_F(CFileTest, MakesTemporaryFilesOnTheVolumeThatTheUserChose) {
    platform::UserDefaults::standard().setValue("QMTempFilesVolumeUUID", "QMFakeUUID:/dev/shm");
    QString path;
    {
        const TemporaryFile file;
        ASSERT_TRUE(file.IsValid());
        path = file.GetFileRec().GetFullName();
    }
    EXPECT_TRUE(path.startsWith("/dev/shm/")) << path.toStdString();
    QDir().rmdir(QFileInfo(path).path());
    platform::UserDefaults::standard().setValue("QMTempFilesVolumeUUID", {});
}

TEST(CFileRec, KnowsTheExtensionOfAName) {
    const struct {
        const char *name;
        const char *extension;
    } cases[] = {{"Song.WAV", "wav"}, {"a.b.Wav", "wav"}, {".wav", ""}, {"Song.", ""}, {"Song", ""}};
    for (const auto &[name, extension] : cases)
        EXPECT_EQ(CFileRec(QString("/a.folder/") + name).GetNameEnd(), extension) << name;
}

/*
 * Drives QMSoundFormatWriter through a subclass that writes bare floats and notes its steps, then
 * compares the file with what the source or the tracks contain. The steps come in a fixed order:
 * file, sound, blocks, end of the data, end of the file. An old file lies at the path before each
 * test, so a save that fails or is cancelled can be seen to leave it alone. Other tests cover the
 * range of the samples, dithering and mixing.
 */
#include "framework/formats/QMSoundFormatWriter.h"

#include "framework/model/QMVolumeList.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/Files.h"
#include "tests/framework/sources/ListSource.h"
#include "tests/support/Samples.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>

using platform::Error;
using platform::Result;

namespace {

// Compared as a whole later on, which shows that an error of the subclass reaches the caller
// unchanged.
const Error Refusal{"test", 7, "No more paper."};

/// Writes plain floats. Notes each step as a letter, and fails after the steps that a test names.
class Writer : public QMSoundFormatWriter {
public:
    QString steps;
    // "none" can never be equal to `steps`, which has only the letters f, s, b, d and e.
    QString failsAfter = "none"; ///< fails as soon as `steps` is equal to this

    Result<> startWriteFile(const QString &path, const QVariantMap &) override {
        _file.setFileName(path);
        // WriteOnly empties an existing file at once, so the old content must be out of reach
        // before this step.
        EXPECT_TRUE(_file.open(QIODevice::WriteOnly));
        return step('f');
    }
    Result<> startWriteData(int64_t, const QMSoundQuality &quality, int64_t &blockBytes) override {
        EXPECT_EQ(quality.bytes(), 4);
        // Asks for blocks so small that the nine samples of the source take three calls of
        // writeBlock.
        blockBytes = 4 * quality.sample();
        return step('s');
    }
    Result<> writeBlock(const void *samples, int64_t bytes) override {
        _file.write(static_cast<const char *>(samples), bytes);
        return step('b');
    }
    Result<> endWriteData() override { return step('d'); }
    Result<> endWrite() override {
        _file.close();
        return step('e');
    }

private:
    Result<> step(char letter) {
        // Added before the comparison, so a step that fails is noted too, and has already done its
        // work on the file.
        steps += letter;
        if (steps == failsAfter)
            return Refusal;
        return {};
    }
    QFile _file;
};

class QMSoundFormatWriterTest : public testing::Test {
protected:
    // Members are set up before this body runs, so `folder` and `path` can be used here.
    QMSoundFormatWriterTest() { EXPECT_TRUE(platform::writeFile(path, "old")); }

    QByteArray content() const { return platform::readFile(path).value(); }
    std::vector<float> samples() const {
        const QByteArray bytes = content();
        const auto *first = reinterpret_cast<const float *>(bytes.constData());
        // Copies the floats, because `bytes` goes away with the return. A rest of fewer than four
        // bytes would be dropped.
        return {first, first + bytes.size() / 4};
    }
    /// Expects the old file to be unchanged and alone in its folder.
    void expectOldFile() const {
        EXPECT_EQ(content(), "old");
        // Hidden files are listed as well, so that a temporary file with a dot in front of its
        // name is noticed.
        EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList("song.raw"));
    }

    QTemporaryDir folder;
    const QString path = folder.filePath("song.raw");
    const std::shared_ptr<QMTaskController> task = QMTaskController::taskWithName("Save");
    const std::shared_ptr<ListSource> source = std::make_shared<ListSource>(
        std::vector<float>{0.1F, 0.2F, 0.3F, 0.4F, 0.5F, 0.6F, 0.7F, 0.8F, 0.9F});
};

} // namespace

TEST_F(QMSoundFormatWriterTest, WritesAllThatTheSourceDelivers) {
    Writer writer;
    source->mostAtOnce = 3;
    ASSERT_TRUE(writer.writeSource(source, path, {}, *task));
    EXPECT_EQ(writer.steps, "fsbbbde");
    EXPECT_EQ(samples(), (std::vector<float>{0.1F, 0.2F, 0.3F, 0.4F, 0.5F, 0.6F, 0.7F, 0.8F, 0.9F}));
    EXPECT_EQ(source->started, 0);
}

TEST_F(QMSoundFormatWriterTest, KeepsTheOldFileWhateverFails) {
    // The last entry fails in endWrite, when all data is in the file. Even then the old file must
    // not have been replaced yet.
    for (const QString steps : {"f", "fs", "fsb", "fsbb", "fsbbbd", "fsbbbde"}) {
        Writer writer;
        writer.failsAfter = steps;
        const Result<> result = writer.writeSource(source, path, {}, *task);
        ASSERT_FALSE(result) << steps.toStdString();
        EXPECT_EQ(result.error(), Refusal);
        // Equal only if no step follows the one that failed, not even endWrite.
        EXPECT_EQ(writer.steps, steps);
        expectOldFile();
    }
}

TEST_F(QMSoundFormatWriterTest, TellsWhenTheSourceFailsInTheMiddle) {
    // The writer refuses nothing in this test, so the error must come through from the source.
    source->failure = Error{"test", 1, "The line went dead."};
    const Result<> result = Writer().writeSource(source, path, {}, *task);
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error(), *source->failure);
    expectOldFile();
}

TEST_F(QMSoundFormatWriterTest, StopsWhenTheUserCancels) {
    task->cancel();
    const Result<> result = Writer().writeSource(source, path, {}, *task);
    ASSERT_FALSE(result);
    EXPECT_TRUE(result.error().isCancelled());
    expectOldFile();
}

TEST_F(QMSoundFormatWriterTest, HoldsFloatsToTheirRange) {
    // Needs care of its own: comparing NaN with a limit is always false, so a plain check of the
    // range would let it pass.
    const float nan = std::numeric_limits<float>::quiet_NaN();
    const auto loud = std::make_shared<ListSource>(std::vector<float>{1.5F, -2, nan, 0.3F, -1});
    ASSERT_TRUE(Writer().writeSource(loud, path, {}, *task));
    // 1.5 and -2 stop at the limits and NaN turns into silence, while values in the range stay
    // exactly as they were.
    EXPECT_EQ(samples(), (std::vector<float>{1, -1, 0, 0.3F, -1}));
}

TEST_F(QMSoundFormatWriterTest, DithersToTheBitsThatTheFormatKeeps) {
    // Tries both sides of each border: 4 and 23 bits are dithered, 3 and 24 leave the samples
    // alone.
    for (const auto &[level, dithers] :
         {std::pair(3, false), {4, true}, {16, true}, {23, true}, {24, false}}) {
        Writer writer;
        writer.setDitheringLevel(level);
        ASSERT_TRUE(writer.writeSource(source, path, {}, *task));
        const auto isStep = [level](float sample) {
            // A level of 16 gives steps of 1/32768. An untouched 0.1 is 3276.8 of them, so it does
            // not count as a step.
            const double steps = std::ldexp(sample, level - 1);
            return steps == std::round(steps);
        };
        // Untouched samples fail this even though 0.5 lies on a step at each level, since one
        // sample off the steps is enough.
        EXPECT_EQ(std::ranges::all_of(samples(), isStep), dithers) << level;
    }
}

TEST_F(QMSoundFormatWriterTest, MakesOneSoundOfTheTracks) {
    const auto first = trackOf(dataOf<float>({0.5F, 0.25F, -0.5F}));
    const auto second = trackOf(dataOf<float>({0.25F, 0.25F}));
    // The second track starts at the third sample of the first: -0.5 + 0.25 gives -0.25, and its
    // last sample stands alone as the fourth.
    second->setOffset(2);
    ASSERT_TRUE(Writer().writeTracks({first}, path, {}, *task));
    EXPECT_EQ(samples(), (std::vector<float>{0.5F, 0.25F, -0.5F}));
    ASSERT_TRUE(Writer().writeTracks({first, second}, path, {}, *task));
    EXPECT_EQ(samples(), (std::vector<float>{0.5F, 0.25F, -0.25F, 0.25F}));

    // A volume of 2 from start to end doubles the samples. They just reach 1 and -1, so the limits
    // do not alter the result.
    first->volumes()->replaceVolumesWith({{0, 2}, {2, 2}});
    ASSERT_TRUE(Writer().writeTracks({first}, path, {}, *task));
    EXPECT_EQ(samples(), (std::vector<float>{1, 0.5F, -1}));

    // Without tracks there is nothing to save, which must be an error and not an empty file.
    EXPECT_FALSE(Writer().writeTracks({}, path, {}, *task));
}

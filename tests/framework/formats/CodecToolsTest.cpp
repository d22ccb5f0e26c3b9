/*
 * Puts shell scripts in the place of encoders and checks which bytes they receive, which errors
 * come back and what is left behind. A Writer hands its script to startTool, so that writeTracks
 * feeds samples to the script, whose redirection fills the file. The fixture holds one folder, one
 * path and one task, which the saves of a test share. The last test also reads its files back,
 * through soundFromTool.
 */
#include "framework/formats/CodecTools.h"

#include "framework/services/QMTaskController.h"
#include "platform/events/Threads.h"
#include "tests/support/Samples.h"

#include <QDir>
#include <QTemporaryDir>
#include <atomic>
#include <fcntl.h>
#include <filesystem>
#include <gmock/gmock.h>
#include <sys/wait.h>

using platform::Result;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

/// Writes with a shell script in place of an encoder. The script knows the file as $0.
class Writer : public QMToolWriter {
public:
    explicit Writer(const QString &script) : _script(script) {}

    Result<> startWriteFile(const QString &path, const QVariantMap &) override {
        _path = path;
        return {};
    }
    Result<> startWriteData(int64_t, const QMSoundQuality &quality, int64_t &) override {
        return startTool("/bin/sh", {"-c", _script, _path}, quality);
    }
    Result<> endWrite() override { return {}; }

private:
    const QString _script;
    QString _path;
};

QByteArray bytesOf(const std::vector<uint8_t> &bytes) {
    return QByteArray(reinterpret_cast<const char *>(bytes.data()), qsizetype(bytes.size()));
}

// Two channels of 250,000 frames take 1.5 MB even at three bytes a sample, far more than a pipe
// holds by default. A script that stops reading early therefore leaves samples unsent.
std::shared_ptr<QMTrack> longSound() { return trackOf(dataOf(std::vector<float>(500'000, 0.5F), 2)); }

class CodecToolsTest : public testing::Test {
protected:
    Result<> save(const QString &script, const std::shared_ptr<QMTrack> &track) {
        return Writer(script).writeTracks({track}, path, {}, *task);
    }
    /// Expects a save to fail and to leave everything as it was. Returns the error.
    platform::Error failureOf(const QString &script) {
        EXPECT_TRUE(platform::writeFile(path, "old"));
        const Result<> written = save(script, longSound());
        EXPECT_FALSE(written);
        EXPECT_EQ(*platform::readFile(path), "old");
        // A temporary file left beside the old one would make this 2. Hidden counts it even if its
        // name starts with a dot.
        EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden).size(), 1);
        return written ? platform::Error() : written.error();
    }

    /// Returns the pipes, processes and saved files that this program has open. Other files are left out,
    /// since Qt's threads and the sanitizer open theirs at any time, with pipes that children would inherit.
    std::vector<std::string> openFiles() const {
        std::vector<std::string> files;
        for (const QString &number : QDir("/proc/self/fd").entryList(QDir::System | QDir::Files)) {
            // A descriptor may be closed between the listing and this call. The failure then goes
            // into the error code, and the empty name matches nothing below.
            std::error_code gone;
            const std::string file =
                std::filesystem::read_symlink("/proc/self/fd/" + number.toStdString(), gone).string();
            const bool isOurs = fcntl(number.toInt(), F_GETFD) == FD_CLOEXEC;
            if (isOurs && (file.starts_with("pipe:") || file.find("pidfd") != std::string::npos ||
                           file.starts_with(folder.path().toStdString())))
                files.push_back(file);
        }
        return files;
    }

    QTemporaryDir folder;
    QString path = folder.filePath("sound");
    std::shared_ptr<QMTaskController> task = QMTaskController::taskWithName("Files");
};

} // namespace

TEST_F(CodecToolsTest, GiveTheEncoderRawIntegers) {
    const auto expect = [&](const QMSoundData &data, const QByteArray &bytes) {
        ASSERT_TRUE(save("cat > \"$0\"", trackOf(data)));
        EXPECT_EQ(*platform::readFile(path), bytes);
    };
    // Eight bits go out unsigned, with 128 added: -128 becomes 0 and 127 becomes 255.
    expect(dataOf<int8_t>({0, 127, -128, 1}), bytesOf({128, 255, 0, 129}));
    expect(dataOf<int16_t>({1, -2}), bytesOf({1, 0, 254, 255}));
    const QByteArray wide = bytesOf({1, 2, 3, 253, 254, 255});
    expect(QMSoundData::store(QMSoundQuality(44100, 3, 2), wide.constData(), 1), wide);
    // Floats go out as 24 bits, lowest byte first: 0.5 * 8388608 is 0x400000, hence 0, 0, 64. 1.5
    // and -1.5 stop at 0x7FFFFF and -0x800000.
    expect(dataOf<float>({0.5, 1.5, -1.5, 1 / 8388608.0F}),
           bytesOf({0, 0, 64, 255, 255, 127, 0, 0, 128, 1, 0, 0}));
}

TEST_F(CodecToolsTest, LeaveNoHalfFile) {
    const QString reason = failureOf("head -c 99999 > \"$0\"; echo 'too much' >&2; exit 3").text;
    EXPECT_THAT(reason.toStdString(), AllOf(HasSubstr("3"), HasSubstr("too much")));
    const QString full = failureOf("head -c 99999 > \"$0\"; cat > /dev/full").text;
    EXPECT_THAT(full.toStdString(), HasSubstr("No space left"));
    failureOf("cat > \"$0\"; exit 1"); // fails only after it has taken all samples
    // A status of 0 is not enough: this script neither takes the samples nor writes a file.
    failureOf("exit 0");

    // Cancels from another thread while the save below waits for its script. This comes last
    // because the saves above use the same task.
    platform::async([task = task] {
        usleep(200'000);
        task->cancel();
    });
    EXPECT_TRUE(failureOf("sleep 1000").isCancelled());
}

TEST_F(CodecToolsTest, RunFiftyAtOnceAndLeaveNothingBehind) {
    const auto track = longSound();
    // The jobs hold references to the locals of this test, so it must wait for all of them before
    // it returns.
    std::vector<platform::Completion> all(50);
    std::atomic<int> good = 0;
    for (size_t i = 0; i < all.size(); i++)
        platform::async([&, i] {
            const QString file = folder.filePath(QString::number(i));
            const QMSoundQuality quality(44100, 3, 2);
            if (Writer("cat > \"$0\"").writeTracks({track}, file, {}, *task)) {
                const auto sound = soundFromTool("/bin/cat", {file}, quality, 1, *task);
                // The file has 1,500,000 bytes, and six bytes make a frame of this quality, hence
                // 250,000.
                good += sound && sound->length() == 250'000;
            }
            // Also reached after a failed save, since the wait below would otherwise not end.
            all[i].finish();
        });
    for (const platform::Completion &one : all)
        one.wait();
    EXPECT_EQ(good, 50);
    EXPECT_THAT(openFiles(), IsEmpty());
    // A child that still runs would give 0, and one that has ended but was not collected would
    // give its number.
    EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1); // no child process is left
}

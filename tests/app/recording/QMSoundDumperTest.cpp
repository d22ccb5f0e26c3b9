#include "app/recording/QMSoundDumper.h"
#include "app/formats/QMAIFFFormat.h"
#include "app/formats/QMWaveFormat.h"
#include "app/formats/QMWaveWriter.h"
#include "app/shell/Plugs.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "platform/base/Errors.h"
#include "tests/app/recording/RecorderTest.h"
#include "tests/support/Judge.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>
#include <cerrno>
#include <filesystem>
#include <gmock/gmock.h>
#include <sys/stat.h>

using namespace testing;
using platform::Result;

namespace {

/// Writes WAV files that can't get longer than a number of bytes. More fails with an error, such as that of a
/// full disk.
class ShortWaves : public QMWaveFormat {
public:
    explicit ShortWaves(int64_t longest, int failure = EFBIG) : _longest(longest), _failure(failure) {}
    std::unique_ptr<QMSoundFormatWriter> writer() const override {
        return std::make_unique<Writer>(_longest, _failure);
    }

private:
    struct Writer : QMWaveWriter {
        Writer(int64_t longest, int failure) : left(longest), failure(failure) {}
        Result<> writeBlock(const void *samples, int64_t bytes) override {
            if (bytes > left)
                return platform::errorWithCode(failure);
            left -= bytes;
            return QMWaveWriter::writeBlock(samples, bytes);
        }
        int64_t left;
        const int failure;
    };
    const int64_t _longest;
    const int _failure;
};

class Dumper : public Recorder {
protected:
    Dumper() {
        EXPECT_TRUE(recorder.startRunning());
        run(1);
        recorder.startRecording();
    }
    void write(const std::shared_ptr<const QMSoundFormat> &format, const QString &name) {
        dumper = std::make_unique<QMSoundDumper>(
            recorder.take(), QMSoundDumper::File{.path = folder.filePath(name), .format = format});
        QObject::connect(dumper.get(), &QMSoundDumper::ended, [this](const auto &failure) {
            hasEnded = true;
            error = failure;
        });
    }
    /// Returns the samples of a file as another program reads them.
    QByteArray read(const QString &name) {
        return outputOf("sox", {folder.filePath(name), "-t", "raw", "-"});
    }
    QByteArray recorded() {
        const QMSoundData data = recorder.take()->data();
        QByteArray samples(data.length() * data.quality().sample(), '\0');
        data.read(samples.data(), 0, data.length());
        return samples;
    }

    const QTemporaryDir folder;
    std::unique_ptr<QMSoundDumper> dumper;
    bool hasEnded = false;
};

} // namespace

TEST_F(Dumper, OtherProgramsReadTheFileWhileItGrows) {
    for (const std::shared_ptr<QMSoundFormat> &format :
         {std::shared_ptr<QMSoundFormat>(std::make_shared<QMWaveFormat>()),
          std::shared_ptr<QMSoundFormat>(std::make_shared<QMAIFFFormat>())}) {
        const QString name = "Take." + format->defaultExtension();
        hasEnded = false;
        write(format, name);
        run(4);
        EXPECT_TRUE(comesTrue([&] {
            QProcess soxi;
            soxi.start("soxi", {"-s", folder.filePath(name)});
            return soxi.waitForFinished() && soxi.readAll().toLongLong() >= 4 * 48000 - 512;
        }));
        EXPECT_GE(read(name).size(), (4 * 48000 - 512) * 4);
        stop();
        EXPECT_TRUE(comesTrue([&] { return hasEnded; }));
        EXPECT_TRUE(dumper->isWhole() && !error);
        EXPECT_TRUE(read(name) == recorded()) << name.toStdString();
        recorder.startRecording();
    }
}

TEST_F(Dumper, GoesOnInAnotherFileWithTheVeryNextFrame) {
    ASSERT_TRUE(QFile(folder.filePath("Take-1.wav")).open(QFile::WriteOnly)); // another program's file
    write(std::make_shared<ShortWaves>(600'000), "Take.wav");
    run(9);
    stop();
    EXPECT_TRUE(comesTrue([&] { return hasEnded; }));
    EXPECT_TRUE(dumper->isWhole());
    EXPECT_THAT(QDir(folder.path()).entryList(QDir::Files),
                ElementsAre("Take-1.wav", "Take-2.wav", "Take-3.wav", "Take-4.wav", "Take.wav"));
    EXPECT_TRUE(read("Take.wav") + read("Take-2.wav") + read("Take-3.wav") + read("Take-4.wav") ==
                recorded());
}

TEST_F(Dumper, WritesEachKindOfFileThatKeepsUp) {
    QMSoundFormatManager &formats = QMSoundFormatManager::sharedInstance();
    if (formats.allFormats().empty())
        loadPlugs();
    stop();
    for (const auto &format : formats.allWritableFormats()) {
        if (!format->properties().canRealTime)
            continue;
        recorder.startRecording();
        hasEnded = false;
        const QString name = "Take." + format->defaultExtension();
        write(format, name);
        run(5); // opusenc begins to write after two seconds
        EXPECT_TRUE(comesTrue([&] { return QFileInfo(folder.filePath(name)).size() > 0; }))
            << format->formatName().toStdString();
        stop();
        EXPECT_TRUE(comesTrue([&] { return hasEnded; }));
        EXPECT_TRUE(dumper->isWhole()) << format->formatName().toStdString();
        EXPECT_GT(QFileInfo(dumper->paths().value(0)).size(), 10'000);
    }
}

TEST_F(Dumper, WritesIntoFoldersWithAnyName) {
    const QByteArray place = folder.path().toUtf8() + "/\xFC", file = place + "/Take.wav";
    ASSERT_EQ(mkdir(place, 0700), 0);
    write(std::make_shared<QMWaveFormat>(), QFile::decodeName("\xFC/Take.wav"));
    run(2);
    stop();
    EXPECT_TRUE(comesTrue([&] { return hasEnded; }));
    EXPECT_TRUE(dumper->isWhole() && !error);
    EXPECT_GT(std::filesystem::file_size(file.constData()), 10'000U);
}

TEST_F(Dumper, TellsWhatFailedAndTheTakeGoesOn) {
    write(std::make_shared<ShortWaves>(600'000, ENOSPC), "Take.wav");
    run(9);
    EXPECT_TRUE(comesTrue([&] { return hasEnded; }));
    ASSERT_TRUE(error);
    EXPECT_EQ(error->code, ENOSPC);
    EXPECT_FALSE(dumper->isWhole());
    EXPECT_TRUE(recorder.isRecording());
    EXPECT_GT(beginOf(*stop()), 0);
}

TEST_F(Dumper, AFileThatIsDeletedMeanwhileIsNotTakenForWritten) {
    write(std::make_shared<QMWaveFormat>(), "Take.wav");
    run(1);
    EXPECT_TRUE(comesTrue([&] { return QFileInfo(folder.filePath("Take.wav")).size() > 48000; }));
    QFile::remove(folder.filePath("Take.wav"));
    run(1);
    EXPECT_TRUE(comesTrue([&] { return hasEnded; }));
    EXPECT_TRUE(error && !dumper->isWhole());
}

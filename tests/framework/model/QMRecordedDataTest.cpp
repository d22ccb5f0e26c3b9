#include "framework/model/QMRecordedData.h"

#include "framework/model/CTempFile.h"
#include "framework/model/RecordedFile.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Judge.h"
#include "tests/support/Killed.h"
#include "tests/support/OwnMounts.h"
#include "tests/support/Samples.h"

#include <QApplication>
#include <QDir>
#include <QMessageBox>
#include <QPushButton>
#include <QTemporaryDir>
#include <atomic>
#include <random>
#include <thread>

namespace {

constexpr int64_t Rate = 44100, Block = 4096;
const QMSoundQuality Cd(Rate, 2, 2);

QStringList filesIn(const QString &folder) {
    return QDir(folder).entryList({"*Velm*", "*.wav"}, QDir::Files);
}

QString trash() { return qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files/"; }

/// The files that appear in a folder after the object was made. Earlier ones belong to other tests.
class NewFiles {
public:
    explicit NewFiles(const QString &folder) : _folder(folder), _before(filesIn(folder)) {}
    QStringList names() const {
        QStringList names = filesIn(_folder);
        names.removeIf([this](const QString &name) { return _before.contains(name); });
        return names;
    }

private:
    const QString _folder;
    const QStringList _before;
};

/// Records a block in which the samples of each frame tell its number.
platform::Result<> recordMore(QMRecordedData &recording) {
    std::vector<int16_t> samples(2 * Block);
    for (int64_t i = 0; i < Block; i++) {
        samples[size_t(2 * i)] = int16_t(recording.length() + i);
        samples[size_t(2 * i + 1)] = int16_t((recording.length() + i) >> 16);
    }
    return recording.append(samples.data(), Block);
}

/// Returns how many frames of a file, read by another program, are in order from the given one on. Fails if
/// others follow.
int64_t framesInOrder(const QString &path, int64_t from = 0) {
    const QByteArray sound = outputOf("sox", {path, "-t", "raw", "-"});
    const auto *samples = reinterpret_cast<const int16_t *>(sound.constData());
    int64_t frames = 0;
    while (frames < sound.size() / 4 && samples[2 * frames] == int16_t(from + frames) &&
           samples[2 * frames + 1] == int16_t((from + frames) >> 16))
        frames++;
    EXPECT_EQ(frames, sound.size() / 4);
    return frames;
}

template <class F> void recordUntilKilled(int64_t largestFile, const F &record) {
    untilKilled([&] {
        QMRecordedData recording(Cd, largestFile);
        record(recording);
        beKilled();
    });
}

bool isTold(const QString &text) {
    QString told;
    return comesTrue([&] {
        if (auto *alert = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
            told = alert->informativeText();
            alert->defaultButton()->click();
        }
        return told.contains(text); // other alerts may belong to a test before
    });
}

} // namespace

TEST(QMRecordedData, ACrashLeavesTheRecordingUpToItsLastSecondAndNothingElse) {
    const NewFiles trashed(trash()), recorded(*platform::temporaryFolder());
    recordUntilKilled(3 << 20, [](QMRecordedData &recording) {
        static CTempFile edit; // the temporary file of an edit, which a crash doesn't restore
        edit.Store("edit", 0, 4);
        while (recording.length() < 60 * Rate)
            ASSERT_TRUE(recordMore(recording));
    });
    EXPECT_EQ(recorded.names().size(), 5);
    // A mark on a disk from elsewhere, which names no recording.
    ASSERT_TRUE(platform::writeFile(*platform::temporaryFolder() + "/Temp_Velm_1_*.saved", ""));

    QString opened;
    CTempFile::CleanTempFiles([&](const QString &path) { opened = path; });

    EXPECT_EQ(recorded.names(), QStringList());
    ASSERT_EQ(trashed.names().size(), 1);
    const QString saved = trashed.names().front();
    EXPECT_GE(framesInOrder(trash() + saved), 60 * Rate);
    EXPECT_TRUE(isTold(saved));
    EXPECT_TRUE(comesTrue([&] { return opened == trash() + saved; }));
}

TEST(QMRecordedData, ADesktopThatGoesAwayLeavesTheRecording) {
    const NewFiles trashed(trash()), recorded(*platform::temporaryFolder());
    const pid_t program = forkWithoutThreads();
    if (program == 0) {
        QMRecordedData recording(Cd);
        (void)recordMore(recording);
        exit(0); // as Qt does in its event loop
    }
    waitpid(program, nullptr, 0);
    CTempFile::CleanTempFiles({});
    EXPECT_EQ(recorded.names(), QStringList());
    EXPECT_EQ(framesInOrder(trash() + trashed.names().value(0)), Block);
}

TEST(QMRecordedData, ACrashDoesntGiveBackWhatTheUserHasSaved) {
    const NewFiles trashed(trash()), recorded(*platform::temporaryFolder());
    recordUntilKilled(1 << 20, [](QMRecordedData &recording) {
        while (recording.length() < 20 * Rate)
            ASSERT_TRUE(recordMore(recording));
        recording.setTag("tag");
        recording.files().lock()->noteSaved();
        platform::waitForBackground();
    });
    EXPECT_EQ(recorded.names().size(), 4 + 2);
    CTempFile::CleanTempFiles({});
    EXPECT_EQ(recorded.names(), QStringList());
    EXPECT_EQ(trashed.names(), QStringList());
}

TEST(QMRecordedData, WhatAnotherEditionRecordedBeforeACrashStaysAsItIs) {
    const NewFiles trashed(trash());
    const QString recorded = *platform::temporaryFolder() + "/Temp_Velm_000001_20270101-120000-a_0.wav";
    outputOf("sox", {"-n", recorded, "synth", "1", "sine", "440"});
    const QByteArray content = platform::readFile(recorded).value_or(QByteArray());
    ASSERT_GT(content.size(), 80'000);
    CTempFile::CleanTempFiles({});
    EXPECT_EQ(platform::readFile(trash() + trashed.names().value(0)).value_or(QByteArray()), content);
}

TEST(QMRecordedData, ALinkIsNoPartOfALostRecording) {
    const QTemporaryDir home;
    const NewFiles recorded(*platform::temporaryFolder());
    recordUntilKilled(1 << 20, [](QMRecordedData &recording) {
        while (recording.length() < 10 * Rate)
            ASSERT_TRUE(recordMore(recording));
    });
    const QString first = *platform::temporaryFolder() + '/' + recorded.names().value(0);
    const QString song = home.filePath("song.wav");
    ASSERT_TRUE(QFile::rename(first, song) && QFile::link(song, first));
    const QByteArray content = platform::readFile(song).value_or(QByteArray());
    CTempFile::CleanTempFiles({});
    EXPECT_EQ(platform::readFile(song).value_or(QByteArray()), content);
    ASSERT_TRUE(QFile::remove(first));
}

TEST(QMRecordedData, WhatItHasByNowIsASoundThatStaysAsItIs) {
    const NewFiles recorded(*platform::temporaryFolder());
    std::mt19937 random(3);
    for (int bytes = 1; bytes <= 4; bytes++) {
        const QMSoundQuality quality(48000, bytes, 2);
        std::vector<uint8_t> samples(size_t(400'000 * quality.sample()));
        for (uint8_t &byte : samples)
            byte = random() % 0x40; // floats are above 0, too
        QMRecordedData recording(quality, 700'000);
        std::vector<QMSoundData> seen;
        std::atomic<size_t> looks = 0;
        std::thread recorder([&] {
            for (int64_t at = 0; at < 400'000;) {
                const int64_t count = std::min<int64_t>(random() % 20'000, 400'000 - at);
                ASSERT_TRUE(recording.append(&samples[size_t(at * quality.sample())], count));
                at += count;
                while (looks < 3) // waits for readers, who should see the recording grow
                    std::this_thread::yield();
            }
        });
        const auto isRight = [&](const QMSoundData &data) {
            std::vector<uint8_t> read(size_t(data.length() * quality.sample()));
            data.read(read.data(), 0, data.length());
            return std::equal(read.begin(), read.end(), samples.begin()) &&
                   data.peak(1, 0, data.length()) ==
                       QMSummary(quality, samples.data(), data.length()).peak(1, 0, data.length());
        };
        while (seen.empty() || seen.back().length() < 400'000) {
            seen.push_back(recording.data());
            looks++;
        }
        recorder.join();
        EXPECT_GT(seen.size(), 2);
        EXPECT_TRUE(isRight(seen[seen.size() / 2]) && isRight(seen.back())) << bytes;
    }
    EXPECT_EQ(recorded.names(), QStringList());
}

TEST(QMRecordedData, AFullDiskCostsNothingOfWhatIsThere) {
    const QString folder = *platform::temporaryFolder();
    withOwnMounts([&] {
        mountDisk(folder, "size=5m,mode=700");
        recordUntilKilled(1 << 20, [&](QMRecordedData &recording) {
            QFile other(folder + "/other");
            EXPECT_TRUE(other.open(QFile::WriteOnly) && other.write(QByteArray(1 << 20, 'x')));
            other.close();
            while (recordMore(recording)) {}
            const int64_t length = recording.length();
            EXPECT_GT(length, 900'000);
            EXPECT_TRUE(recordMore(recording).error().text.contains("free space"));
            EXPECT_EQ(recording.data().length(), length);
            other.remove();
            EXPECT_TRUE(recordMore(recording));
            while (recordMore(recording)) {}
        });

        CTempFile::CleanTempFiles([](const QString &) {}); // the disk has no space to join the files

        const QString recovered = folder + "/Recovered/";
        int64_t frames = 0;
        for (const QString &file : filesIn(recovered))
            frames += framesInOrder(recovered + file, frames);
        EXPECT_GT(frames, 1'200'000);
        EXPECT_TRUE(isTold(recovered));
    });
}

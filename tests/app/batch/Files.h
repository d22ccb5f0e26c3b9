#pragma once

#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/services/QMTaskController.h"
#include "tests/support/Samples.h"

#include <QDir>
#include <QTemporaryDir>
#include <cmath>
#include <gtest/gtest.h>

void loadFormats();

/// Returns the samples of a sound of floats as 16-bit integers.
inline std::vector<int16_t> integersOf(const QMSoundData &data) {
    std::vector<float> samples(size_t(data.length() * data.quality().channels()));
    EXPECT_EQ(data.quality().bytes(), 4);
    data.read(samples.data(), 0, data.length());
    std::vector<int16_t> integers;
    for (const float sample : samples)
        integers.push_back(int16_t(std::lround(sample * 32768)));
    return integers;
}

/// Tests with a folder for sound files.
class FilesTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        static const bool loaded = (loadFormats(), true);
        (void)loaded;
    }

    QString path(const QString &name) const { return _folder.filePath(name); }

    /// Writes a file in the format of its extension.
    void write(const QString &name, const QMSoundData &data, const QVariantMap &metadata = {}) const {
        QDir().mkpath(QFileInfo(path(name)).path());
        const auto format =
            QMSoundFormatManager::sharedInstance().formatForExtension(QFileInfo(name).suffix());
        ASSERT_TRUE(format->writer()->writeTracks({trackOf(data)}, path(name), metadata, *_task));
    }
    void write(const QString &name, int16_t value, const QVariantMap &metadata = {}) const {
        write(name, steady(value, 10), metadata);
    }

    /// Returns the first sample of a file, or 0 if the file can't be read.
    int sampleIn(const QString &path) const {
        const auto format = QMSoundFormatManager::sharedInstance().formatForFile(path);
        QVariantMap metadata;
        const auto tracks =
            format ? format->reader()->readSoundFromFile(path, metadata, *_task) : QMSoundFormat::Tracks();
        return tracks && !tracks->empty() ? integersOf(tracks->front()->sound()->data())[0] : 0;
    }

    QStringList names(const QString &folder = ".") const {
        return QDir(path(folder)).entryList(QDir::Files | QDir::Hidden | QDir::System, QDir::Name);
    }

    const QTemporaryDir _folder;
    const std::shared_ptr<QMTaskController> _task = QMTaskController::taskWithName("");
};

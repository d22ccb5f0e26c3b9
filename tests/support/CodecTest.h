#pragma once

#include "app/shell/Bundles.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMMarkerList.h"
#include "framework/services/QMTaskController.h"
#include "tests/support/Hands.h"
#include "tests/support/Judge.h"
#include "tests/support/Samples.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTimer>
#include <algorithm>
#include <gmock/gmock.h>

/// Opens and saves files of one kind, through the bundle as the editor loads it.
class CodecTest : public testing::Test {
protected:
    using Tracks = QMSoundFormat::Tracks;

    explicit CodecTest(const QString &extension) {
        QMSoundFormatManager &manager = QMSoundFormatManager::sharedInstance();
        if (manager.allFormats().empty())
            loadBundles(builtInBundles());
        format = manager.formatForExtension(extension);
        saved = folder.filePath("Üben/Jürgen's \"1\"." + extension);
        QDir(folder.path()).mkdir("Üben");
    }

    platform::Result<Tracks> open(const QString &path) {
        metadata.clear();
        return format->reader()->readSoundFromFile(path, metadata, *task);
    }
    platform::Result<> save(const Tracks &tracks) {
        return format->writer()->writeTracks(tracks, saved, metadata, *task);
    }
    void saveAndOpen(const std::shared_ptr<QMTrack> &track, QMSoundData &data) {
        const platform::Result<> written = save({track});
        ASSERT_TRUE(written) << written.error().text.toStdString();
        const platform::Result<Tracks> tracks = open(saved);
        ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
        ASSERT_EQ(tracks->size(), 1);
        data = tracks->front()->sound()->data();
    }

    /// Shows the dialog, has a function look at it and change something, and clicks OK.
    void editSettings(const std::function<void(QWidget *dialog)> &edit) {
        QTimer::singleShot(0, [&] {
            edit(dialogInFront());
            click(dialogInFront(), "OK");
        });
        EXPECT_TRUE(format->settingsForMetadata(metadata));
    }

    /// Three seconds with a click at 1.000 s.
    static std::shared_ptr<QMTrack> clickSound(double rate, int channels) {
        std::vector<float> samples(size_t(3 * rate) * size_t(channels));
        std::fill_n(samples.begin() + int64_t(rate) * channels, channels, 0.9F);
        return trackOf(dataOf(samples, channels, rate));
    }
    /// Where the loudest frame is.
    static int64_t loudest(const QMSoundData &data) {
        const int channels = data.quality().channels();
        std::vector<float> samples(size_t(data.length() * channels));
        data.read(samples.data(), 0, data.length());
        const auto quieter = [](float a, float b) { return std::abs(a) < std::abs(b); };
        return (std::ranges::max_element(samples, quieter) - samples.begin()) / channels;
    }

    /// What ffprobe says, such as "stream=bit_rate".
    std::string probed(const QString &entries) const {
        return outputOf("ffprobe",
                        {"-v", "error", "-show_entries", entries, "-of", "default=nk=1:nw=1", saved})
            .trimmed()
            .replace('\n', ' ')
            .toStdString();
    }

    /// Nothing that was begun is left beside the file.
    QStringList files() const { return QDir(folder.filePath("Üben")).entryList(QDir::Files | QDir::Hidden); }

    QTemporaryDir folder;
    QString saved;
    QVariantMap metadata;
    QMSoundFormatManager::Format format;
    std::shared_ptr<QMTaskController> task = QMTaskController::taskWithName("Files");
};

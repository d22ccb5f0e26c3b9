#pragma once

#include "app/shell/Plugs.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMMarkerList.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/Files.h"
#include "tests/support/Hands.h"
#include "tests/support/Judge.h"
#include "tests/support/Samples.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTimer>
#include <algorithm>
#include <gmock/gmock.h>
#include <random>

/// Opens and saves files of one kind with the formats that the editor uses.
class CodecTest : public testing::Test {
protected:
    using Tracks = QMSoundFormat::Tracks;

    explicit CodecTest(const QString &extension) {
        QMSoundFormatManager &manager = QMSoundFormatManager::sharedInstance();
        if (manager.allFormats().empty())
            loadPlugs();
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
    /// Saves the sound and the tags of a file of any kind with these settings.
    void convert(const QString &path, const QVariantMap &settings = {}) {
        metadata.clear();
        const auto original = QMSoundFormatManager::sharedInstance().formatForFile(path);
        const platform::Result<Tracks> tracks = original->reader()->readSoundFromFile(path, metadata, *task);
        ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
        metadata.insert(settings);
        const platform::Result<> written = save(*tracks);
        ASSERT_TRUE(written) << written.error().text.toStdString();
    }
    void saveAndOpen(const std::shared_ptr<QMTrack> &track, QMSoundData &data) {
        const platform::Result<> written = save({track});
        ASSERT_TRUE(written) << written.error().text.toStdString();
        const platform::Result<Tracks> tracks = open(saved);
        ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
        ASSERT_EQ(tracks->size(), 1);
        data = tracks->front()->sound()->data();
    }

    /// Returns the length of the sound that can be read from these bytes, or -1 if there is none.
    int64_t lengthOf(const QByteArray &file) {
        EXPECT_TRUE(platform::writeFile(saved, file));
        const platform::Result<Tracks> tracks = open(saved);
        return tracks ? tracks->front()->sound()->length() : -1;
    }
    /// Returns whether the user is told that parts of this file are missing.
    bool missesParts(const QByteArray &file) {
        EXPECT_TRUE(platform::writeFile(saved, file));
        const auto reader = format->reader();
        EXPECT_TRUE(reader->readSoundFromFile(saved, metadata, *task));
        return reader->missesParts();
    }
    /// Opens the file with an increasing number of wrong bytes, most of them near its start.
    void bearsDamage(const QByteArray &file, int64_t frames, int times = 30) {
        std::mt19937 random;
        for (int faults = 0; faults < times; faults++) {
            QByteArray bytes = file.left(faults % 5 ? file.size() : random() % 300);
            for (int fault = 0; fault < faults && !bytes.isEmpty(); fault++)
                bytes[qsizetype(random() %
                                size_t(faults % 2 ? bytes.size() : std::min<qsizetype>(bytes.size(), 200)))] =
                    char(random());
            EXPECT_LE(lengthOf(bytes), frames);
        }
    }

    /// Shows the settings dialog, calls a function that checks and changes it, and clicks OK.
    void editSettings(const std::function<void(QWidget *dialog)> &edit) {
        QTimer::singleShot(0, [&] {
            edit(dialogInFront());
            click(dialogInFront(), "OK");
        });
        EXPECT_TRUE(format->settingsForMetadata(metadata));
    }

    /// Returns three seconds of sound with a click at 1.000 s.
    static std::shared_ptr<QMTrack> clickSound(double rate, int channels) {
        std::vector<float> samples(size_t(3 * rate) * size_t(channels));
        std::fill_n(samples.begin() + int64_t(rate) * channels, channels, 0.9F);
        return trackOf(dataOf(samples, channels, rate));
    }
    /// Returns the position of the loudest frame.
    static int64_t loudest(const QMSoundData &data) {
        const int channels = data.quality().channels();
        std::vector<float> samples(size_t(data.length() * channels));
        data.read(samples.data(), 0, data.length());
        const auto quieter = [](float a, float b) { return std::abs(a) < std::abs(b); };
        return (std::ranges::max_element(samples, quieter) - samples.begin()) / channels;
    }

    /// Returns the values that ffprobe finds for entries such as "stream=bit_rate".
    std::string probed(const QString &entries) const {
        return outputOf("ffprobe",
                        {"-v", "error", "-show_entries", entries, "-of", "default=nk=1:nw=1", saved})
            .trimmed()
            .replace('\n', ' ')
            .toStdString();
    }

    /// Writes the tags that were read from the file into the same file. Nothing may get lost.
    void writeTagsAnew() {
        const auto told = format->metadataForFile(saved);
        ASSERT_TRUE(told);
        const platform::Result<> written = format->setMetadata(*told, saved, saved, *task);
        ASSERT_TRUE(written) << written.error().text.toStdString();
    }
    /// Changes the title of the file. The encoded sound must stay the same.
    void changeTitle() {
        const auto sound = [&] {
            return outputOf("ffmpeg",
                            {"-v", "error", "-i", saved, "-map", "0:a", "-c", "copy", "-f", "md5", "-"});
        };
        const QByteArray before = sound();
        ASSERT_TRUE(open(saved));
        metadata["QMTitle"] = QString(100'000, 'x') + "Τίτλος";
        const platform::Result<> changed = format->setMetadata(metadata, saved, saved, *task);
        ASSERT_TRUE(changed) << changed.error().text.toStdString();
        const QVariant title = metadata["QMTitle"];
        writeTagsAnew();
        EXPECT_EQ(sound(), before);
        ASSERT_TRUE(open(saved));
        EXPECT_EQ(metadata["QMTitle"], title);
    }

    /// Returns all files in the folder, where no unfinished ones may be left.
    QStringList files() const { return QDir(folder.filePath("Üben")).entryList(QDir::Files | QDir::Hidden); }

    QTemporaryDir folder;
    QString saved;
    QVariantMap metadata;
    QMSoundFormatManager::Format format;
    std::shared_ptr<QMTaskController> task = QMTaskController::taskWithName("Files");
};

#pragma once

#include "app/shell/Plugs.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "tests/support/Judge.h"

#include <QTemporaryDir>

/// Opens and saves files as the editor does, with the formats that it has loaded.
class CodecTest : public testing::Test {
protected:
    using Tracks = QMSoundFormat::Tracks;

    static void SetUpTestSuite() {
        if (QMSoundFormatManager::sharedInstance().allFormats().empty())
            loadPlugs();
    }

    static QMSoundFormatManager::Format formatOf(const QString &path) {
        return QMSoundFormatManager::sharedInstance().formatForFile(path);
    }
    /// The metadata is what the file says.
    platform::Result<Tracks> open(const QString &path) {
        metadata.clear();
        return formatOf(path)->reader()->readSoundFromFile(path, metadata, *task);
    }
    platform::Result<> save(const Tracks &tracks, const QString &path) {
        return formatOf(path)->writer()->writeTracks(tracks, path, metadata, *task);
    }
    /// With the tags that it has, and the settings of the metadata.
    void convert(const QString &from, const QString &to, const QVariantMap &settings = {}) {
        const platform::Result<Tracks> tracks = open(from);
        ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
        metadata.insert(settings);
        const platform::Result<> saved = save(*tracks, to);
        ASSERT_TRUE(saved) << saved.error().text.toStdString();
    }

    QTemporaryDir folder;
    QVariantMap metadata;
    const std::shared_ptr<QMTaskController> task = QMTaskController::taskWithName("Files");
};

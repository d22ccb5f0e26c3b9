#include "app/document/QMSoundDocument.h"
#include "framework/formats/FileParts.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/document/KnownFormats.h"
#include "tests/support/Hands.h"
#include "tests/support/Samples.h"

#include <QDir>
#include <QFileDialog>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <gtest/gtest.h>

void loadExports();

/// Writes WAV files under the name and extension of a format for songs.
struct SongFormat : QMWaveFormat {
    QString formatName() const override { return "Song"; }
    QString defaultExtension() const override { return "m4a"; }
    QStringList validExtensions() const override { return {"m4a"}; }
    bool settingsForMetadata(QVariantMap &, const QMSoundQuality &) const override { return true; }
};

TEST(QMExportCommands, AddsSongsToTheLibraryBesideEachOther) {
    loadExports();
    const KnownFormats known{std::make_shared<SongFormat>()};
    platform::UserDefaults::standard().setValue("QMExportCheckITunes", true);
    const QDir music(QStandardPaths::writableLocation(QStandardPaths::MusicLocation));
    ASSERT_FALSE(music.exists());

    const auto document = QMSoundDocument::documentFromTracks({trackOf(steady(1, 1000))});
    document->setName("Song");
    for (int song = 0; song < 2; song++) // both exports run at the same time
        platform::perform({.command = "exportToLibrary:"}, document.get());
    EXPECT_TRUE(comesTrue([&] { return !document->isExporting(); }));
    EXPECT_EQ(music.entryList(QDir::Files | QDir::Hidden, QDir::Name),
              QStringList({"Song-1.m4a", "Song.m4a"}));
    document->close();
}

TEST(QMExportCommands, ProposesAFileOfItsOwnForEachTrack) {
    loadExports();
    const KnownFormats known;
    const QTemporaryDir folder;
    const QString path = folder.filePath("Song.wav");
    const auto document = QMSoundDocument::documentAtPath(path, {trackOf(steady(1, 1000))});
    const auto proposed = [&] {
        platform::perform({.command = "exportTrack:"}, document.get());
        auto *panel = qobject_cast<QFileDialog *>(dialogInFront());
        const QString name = panel ? QFileInfo(panel->selectedFiles().value(0)).fileName() : QString();
        if (panel)
            panel->reject();
        return name;
    };
    EXPECT_EQ(proposed(), "Song.wav");
    ASSERT_TRUE(platform::writeFile(path, "the document's own"));
    EXPECT_EQ(proposed(), "Song (Track 1).wav");
    document->currentTrack()->setName("Drums");
    EXPECT_EQ(proposed(), "Song (Drums).wav");
    document->close();
}

/// A format whose files get the picture of a film.
struct FilmFormat : SongFormat {
    bool keepsFilm(const QVariantMap &) const override { return true; }
    QStringList unfaithfulReasons(const Tracks &, const QVariantMap &metadata) const override {
        return isFilmThere(metadata) ? QStringList() : movieLost(metadata);
    }
};

TEST(QMExportCommands, SayThatAPartOfAFilmHasNoPicture) {
    loadExports();
    const auto format = std::make_shared<FilmFormat>();
    const KnownFormats known(format);
    const QTemporaryDir folder;
    const QString path = folder.filePath("Film.m4a");
    ASSERT_TRUE(platform::writeFile(path, "a film"));
    QVariantMap metadata;
    noteFilm(metadata, path);
    platform::UserDefaults::standard().setValue("QMDefaultFormat", format->formatName());
    const auto document = QMSoundDocument::documentFromTracks({trackOf(steady(1, 1000))}, {}, metadata);
    document->currentTrack()->sound()->setSelection({100, 200});
    document->markers()->addMarker({"Scene", 0});
    for (const auto &[command, warns] : {std::pair("saveDocumentAs:", false),
                                         {"saveSelectionAs:", true},
                                         {"exportTrack:", true},
                                         {"splitAccordingToMarkers:", true}}) {
        platform::perform({.command = command}, document.get());
        auto *panel = qobject_cast<QFileDialog *>(dialogInFront());
        ASSERT_TRUE(panel) << command;
        EXPECT_EQ(panel->findChild<QWidget *>("warningButton")->isVisible(), warns) << command;
        panel->reject();
    }
    document->close();
}

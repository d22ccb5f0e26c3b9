#include "app/document/QMSoundDocument.h"
#include "app/document/QMSoundSaveController.h"
#include "app/formats/QMVelmoraFormat.h"
#include "app/formats/QMWaveWriter.h"
#include "app/shell/Documents.h"
#include "framework/formats/FileParts.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/base/Errors.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/document/KnownFormats.h"
#include "tests/support/Hands.h"
#include "tests/support/Samples.h"

#include <QMessageBox>
#include <QTemporaryDir>
#include <atomic>
#include <gmock/gmock.h>
#include <semaphore>

using platform::UserDefaults;
using testing::ElementsAre;
using SaveKind = Document::SaveKind;

namespace {

/// WAV files whose title can be changed without writing the sound. It is written at the end of the file then.
struct TitledFormat : QMWaveFormat {
    QString formatName() const override { return "Titled"; }
    QString localizedFormatName() const override { return "Titled"; }
    QString defaultExtension() const override { return "titled"; }
    QStringList validExtensions() const override { return {"titled"}; }
    Properties properties() const override { return {.canEditMetadata = true}; }
    std::unique_ptr<QMSoundFormatWriter> writer() const override { return std::make_unique<Writer>(); }

    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &) const override {
        if (refusesTags)
            return platform::errorWithText("It can't be done.");
        return platform::writeFile(copy,
                                   *platform::readFile(path) + "Title: " + metadata["QMTitle"].toByteArray());
    }

    struct Writer : QMWaveWriter {
        platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) override {
            writing = true;
            if (mayWrite)
                mayWrite->acquire();
            if (fails)
                throw std::runtime_error("broken");
            return QMWaveWriter::startWriteFile(path, metadata);
        }
    };
    static inline std::counting_semaphore<> *mayWrite = nullptr;
    static inline std::atomic<bool> writing = false;
    static inline bool fails = false, refusesTags = false;
};

/// Returns the samples of a document as integers.
std::vector<int> soundOf(const QMSoundDocument &document) {
    const QMSoundData data = document.currentTrack()->sound()->data();
    std::vector<float> samples(size_t(data.length()));
    EXPECT_EQ(data.quality().bytes(), 4);
    data.read(samples.data(), 0, data.length());
    std::vector<int> integers;
    for (const float sample : samples)
        integers.push_back(int(std::lround(sample * 32768)));
    return integers;
}

class Saving : public testing::Test {
protected:
    ~Saving() override {
        for (const auto &document : std::vector(Documents::shared().all()))
            document->close();
    }

    static std::shared_ptr<QMSoundDocument> open(const QString &path) {
        const auto document = QMSoundDocument::openFile(path);
        EXPECT_TRUE(comesTrue([&] { return document->isReady(); }));
        return document;
    }
    /// Returns a document after it was saved in a new file.
    std::shared_ptr<QMSoundDocument> saved(const QString &name) {
        const auto document =
            QMSoundDocument::documentFromTracks({trackOf(dataOf<int16_t>({1, 2, 3, 4, 5, 6, 7, 8}))});
        document->saveWith(folder.filePath(name), SaveKind::SaveAs, {titled});
        EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); }));
        return document;
    }
    static void save(QMSoundDocument &document) {
        platform::perform({.command = "saveDocument:"}, &document);
        EXPECT_TRUE(comesTrue([&] { return !document.isSaving(); }));
    }
    static void setTitle(QMSoundDocument &document, const QString &title) {
        QVariantMap metadata = document.metadata();
        metadata["QMTitle"] = title;
        document.setUndoMetadata(metadata);
        document.undoManager()->breakGroup();
    }
    static void undo(QMSoundDocument &document, int steps) {
        while (steps-- > 0)
            document.undoManager()->undo();
    }
    static void deleteFrames(QMSoundDocument &document, int64_t start, int64_t end) {
        const auto sound = document.currentTrack()->sound();
        sound->replace({start, end}, QMSoundData::silence(sound->quality(), 0));
        document.undoManager()->breakGroup();
    }

    const QMSoundFormatManager::Format titled = std::make_shared<TitledFormat>();
    const KnownFormats known{titled};
    const QTemporaryDir folder;
};

TEST_F(Saving, WritesTagsAloneOnlyWhereTheFileHoldsTheSameSound) {
    const auto document = saved("a.titled");
    const struct {
        const char *what;
        std::function<void()> change;
        bool onlyTags;
    } cases[] = {
        {"a tag", [] {}, true},
        {"a cut", [&] { deleteFrames(*document, 1, 2); }, false},
        {"its undo", [&] { undo(*document, 2); }, false}, // also undoes the title
        {"a cut that is undone before the save",
         [&] {
             deleteFrames(*document, 1, 2);
             undo(*document, 1);
         },
         true},
        {"a marker", [&] { document->markers()->addMarker({"Verse", 3}); }, true},
        {"the tempo", [&] { document->setBeats(document->beats() + 1); }, true},
        {"the volume", [&] { document->currentTrack()->metadata()->setValue("volume", 0.5); }, false},
        {"a tag after all that", [] {}, true},
        {"a file of another program",
         [&] { EXPECT_TRUE(platform::writeFile(document->path(), "another sound")); }, false},
    };
    for (const auto &[what, change, onlyTags] : cases) {
        change();
        setTitle(*document, what);
        save(*document);
        if (dialogInFront()) {
            click(dialogInFront(), "Save Anyway");
            EXPECT_TRUE(comesTrue([&] { return !dialogInFront() && !document->isSaving(); }));
        }
        EXPECT_FALSE(document->isEdited()) << what;
        EXPECT_EQ(platform::readFile(document->path())->endsWith(QByteArray("Title: ") + what), onlyTags)
            << what;
    }

    // A document remembers that its file has more than stereo until a changed sound is saved.
    const auto hasMore = [&] { return document->metadata().contains(QMSoundFormat::MoreThanStereo); };
    QVariantMap metadata = document->metadata();
    metadata[QMSoundFormat::MoreThanStereo] = true;
    document->setUndoMetadata(metadata);
    save(*document);
    EXPECT_TRUE(hasMore());
    const auto warns = [&] {
        platform::perform({.command = "saveDocumentAs:"}, document.get());
        auto *panel = qobject_cast<QFileDialog *>(dialogInFront());
        const bool isWarning = panel->findChild<QWidget *>("warningButton")->isVisible();
        panel->reject();
        return isWarning;
    };
    EXPECT_FALSE(warns()) << "the file is copied with all of its sound";
    deleteFrames(*document, 0, 1);
    EXPECT_TRUE(warns());
    save(*document);
    click(dialogInFront(), "Save"); // although it will only have stereo
    EXPECT_TRUE(comesTrue([&] { return !hasMore(); }));
}

TEST_F(Saving, ACopyIsNotSavedInTheFileThatItCameFrom) {
    const auto copy = QMSoundDocument::openCopy(saved("a.titled")->path());
    EXPECT_TRUE(comesTrue([&] { return copy->isReady(); }));
    EXPECT_EQ(copy->path(), QString());
    EXPECT_EQ(copy->displayName(), "a");
    EXPECT_TRUE(copy->isEdited());
}

TEST_F(Saving, LeavesNothingOutThatTheUserDoesMeanwhile) {
    const auto document = saved("a.titled");
    std::counting_semaphore<> mayWrite(0);
    TitledFormat::mayWrite = &mayWrite;
    TitledFormat::writing = false;
    deleteFrames(*document, 0, 1);
    platform::perform({.command = "saveDocument:"}, document.get());
    EXPECT_TRUE(comesTrue([] { return TitledFormat::writing.load(); }));
    setTitle(*document, "Title");
    deleteFrames(*document, 0, 2);
    mayWrite.release();
    EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); }));
    TitledFormat::mayWrite = nullptr;
    EXPECT_TRUE(document->isEdited());
    EXPECT_EQ(document->metadata()["QMTitle"], "Title");
    EXPECT_EQ(open(document->path())->length(), 7);

    save(*document);
    EXPECT_FALSE(document->isEdited());
    EXPECT_THAT(soundOf(*open(document->path())), ElementsAre(4, 5, 6, 7, 8));
}

TEST_F(Saving, ReplacesTheFileThatTheSoundIsReadFrom) {
    const auto document = open(saved("a.titled")->path());
    deleteFrames(*document, 2, 8);
    save(*document);
    EXPECT_EQ(open(document->path())->length(), 2);
    document->undoManager()->undo();
    EXPECT_THAT(soundOf(*document), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8));
}

TEST_F(Saving, WritesTheSameSoundTheSameWay) {
    const auto document = saved("a.titled");
    const auto format = std::make_shared<QMVelmoraFormat>();
    std::vector<QByteArray> files;
    for (const char *name : {"a.velm", "b.velm"}) {
        document->saveWith(folder.filePath(name), SaveKind::SaveAs, {format});
        EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); }));
        files.push_back(*platform::readFile(document->path()));
    }
    EXPECT_EQ(files[0], files[1]);
}

TEST_F(Saving, KeepsWhatWasChosenUnlessItIsACopy) {
    const auto document = saved("a.titled");
    setTitle(*document, "Title");
    const auto saveWith = [&](const QString &name, SaveKind kind) {
        document->saveWith(folder.filePath(name), kind, {known.wave, {{"QMBitdepth", 24}, {"QMTitle", {}}}});
        EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); }));
    };
    saveWith("copy.wav", SaveKind::SaveTo);
    EXPECT_EQ(open(folder.filePath("copy.wav"))->bits(), 24);
    EXPECT_EQ(document->format(), titled);
    EXPECT_EQ(document->bits(), 16);
    EXPECT_EQ(document->metadata()["QMTitle"], "Title");
    EXPECT_EQ(UserDefaults::standard().string("QMSaveToFormat"), "WAVE");

    saveWith("b.wav", SaveKind::SaveAs);
    EXPECT_EQ(document->format(), known.wave);
    EXPECT_EQ(document->metadata()["QMFilesize"], QFileInfo(folder.filePath("b.wav")).size());
    EXPECT_FALSE(document->metadata().contains("QMMarkerList"));
    EXPECT_FALSE(document->metadata().contains("QMTitle"));
    EXPECT_EQ(UserDefaults::standard().string("QMDefaultFormat"), "WAVE");
    document->undoManager()->undo();
    EXPECT_EQ(document->bits(), 24) << "undoing a tag leaves it";
}

/// A format that mixes all tracks and has encoding settings of its own.
struct MixingFormat : TitledFormat {
    QString formatName() const override { return "Mixing"; }
    QString defaultExtension() const override { return "mixing"; }
    QStringList validExtensions() const override { return {"mixing"}; }
    Properties properties() const override { return {}; }
    QStringList encodingKeys() const override { return {"QMBitrate", "QMEffort"}; }
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &) const override {
        return tracksMixed(tracks);
    }
    struct Writer : TitledFormat::Writer {
        platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) override {
            given = metadata;
            return TitledFormat::Writer::startWriteFile(path, metadata);
        }
        platform::Result<std::shared_ptr<QMAudioSource>>
        sourceForTracks(const Tracks &tracks, const QVariantMap &metadata) override {
            return QMSoundFormatWriter::sourceForTracks(tracks, metadata);
        }
        bool keepsOvershoots() const override { return false; }
    };
    std::unique_ptr<QMSoundFormatWriter> writer() const override { return std::make_unique<Writer>(); }
    static inline QVariantMap given;
};

TEST_F(Saving, LeavesEachFormatItsOwnWayOfEncoding) {
    const auto first = std::make_shared<MixingFormat>(), second = std::make_shared<MixingFormat>();
    const auto document = QMSoundDocument::documentFromTracks({trackOf(dataOf<int16_t>({1, 2, 3}))}, {},
                                                              {{"QMCodec", "Some"}, {"QMBitrate", 320}});
    const auto saveAs = [&](const auto &format, const QVariantMap &changes = {}) {
        document->saveWith(folder.filePath("a.mixing"), SaveKind::SaveAs, {format, changes});
        EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); }));
        return MixingFormat::given["QMBitrate"];
    };
    EXPECT_EQ(saveAs(first, {{"QMBitrate", 64}, {"QMEffort", 3}}), 64);
    EXPECT_FALSE(document->metadata().contains("QMCodec")) << "which the file before had";
    EXPECT_EQ(saveAs(first), 64);
    EXPECT_EQ(saveAs(second), QVariant());
    EXPECT_FALSE(document->metadata().contains("QMBitrate"));
    EXPECT_FALSE(MixingFormat::given.contains("QMEffort"));
    EXPECT_EQ(saveAs(first, {{"QMBitrate", 96}}), 96);
    EXPECT_EQ(MixingFormat::given["QMOriginalSampleRate"], document->rate());
}

TEST_F(Saving, MissesThePictureOfAFilmOnlyOnce) {
    const QString film = folder.filePath("film"), own = folder.filePath("own.wav");
    for (const QString &path : {film, own})
        ASSERT_TRUE(platform::writeFile(path, "x"));
    SoundContents contents = {{trackOf(dataOf<int16_t>({1}))}, {{"QMQuickTimeMovie", film}}, known.wave};
    contents.file = FileState::of(film);
    EXPECT_EQ(lossesOf(contents, {known.wave}, own).size(), 1);
    // The sound has been saved in a file of its own meanwhile.
    contents.file = FileState::of(own);
    EXPECT_EQ(lossesOf(contents, {known.wave}, own), QStringList());
}

TEST_F(Saving, AsksForThePictureOfAFilmUntilItIsGone) {
    const auto document = saved("film.titled");
    QVariantMap metadata = document->metadata();
    noteFilm(metadata, document->path());
    document->setMetadata(metadata);
    const auto losses = [&] { return lossesOf(document->contents(), {titled}, document->path()).size(); };
    EXPECT_EQ(losses(), 1);
    setTitle(*document, "Title");
    save(*document);
    EXPECT_EQ(losses(), 1) << "only its tags are new";
    deleteFrames(*document, 0, 1);
    save(*document);
    click(dialogInFront(), "Save");
    EXPECT_TRUE(comesTrue([&] { return !document->isEdited(); }));
    EXPECT_EQ(losses(), 0);
}

/// A format that takes the picture from the film.
struct FilmFormat : MixingFormat {
    bool keepsFilm(const QVariantMap &) const override { return true; }
    QStringList unfaithfulReasons(const Tracks &, const QVariantMap &metadata) const override {
        return isFilmThere(metadata) ? QStringList() : movieLost(metadata);
    }
};

TEST_F(Saving, TakesThePictureOfNoOtherFilm) {
    const auto path = [&](const QString &name) { return folder.filePath(name); };
    ASSERT_TRUE(platform::writeFile(path("opened"), "x"));
    QVariantMap metadata;
    noteFilm(metadata, path("opened"));
    const auto document = QMSoundDocument::documentFromTracks({trackOf(dataOf<int16_t>({1}))}, {}, metadata);
    const SaveChoice choice = {std::make_shared<FilmFormat>()};
    const auto losses = [&] { return lossesOf(document->contents(), choice, {}).size(); };
    const auto filmFor = [&](const QString &name, SaveKind kind = SaveKind::SaveAs) {
        document->saveWith(path(name), kind, choice);
        EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); }));
        return QFileInfo(FilmFormat::given["QMQuickTimeMovie"].toString()).fileName();
    };
    EXPECT_EQ(filmFor("a"), "opened");
    EXPECT_EQ(filmFor("a"), "a");
    EXPECT_EQ(filmFor("a", SaveKind::SaveTo), "a");
    ASSERT_TRUE(QFile::link(path("a"), path("link")));
    EXPECT_EQ(filmFor("link", SaveKind::SaveTo), "a");
    EXPECT_EQ(filmFor("b"), "a");
    EXPECT_EQ(losses(), 0);
    ASSERT_TRUE(platform::writeFile(path("b"), *platform::readFile(path("b"))));
    EXPECT_EQ(losses(), 0) << "a copy of the film has come back";
    ASSERT_TRUE(platform::writeFile(path("b"), "Another program's film"));
    EXPECT_EQ(losses(), 1);
    EXPECT_EQ(filmFor("b"), "");
    EXPECT_EQ(losses(), 0) << "the file has no picture any more";
}

TEST_F(Saving, AsksBeforeTracksCloseOfWhichOnlyTheMixIsSaved) {
    const auto document = saved("a.titled");
    document->addTrack(trackOf(dataOf<int16_t>({1, 2, 3})));
    document->saveWith(folder.filePath("a.mixing"), SaveKind::SaveAs, {std::make_shared<MixingFormat>()});
    EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); }));
    EXPECT_FALSE(document->isEdited());

    std::optional<bool> closed;
    const auto answered = [&](const QString &button) {
        closed = {};
        Documents::shared().closeAll([&](bool all) { closed = all; });
        EXPECT_TRUE(comesTrue([] { return dialogInFront(); }));
        click(dialogInFront(), button);
    };
    answered("Cancel");
    EXPECT_TRUE(comesTrue([&] { return closed.has_value(); }));
    EXPECT_FALSE(*closed);
    answered("Save As...");
    EXPECT_TRUE(comesTrue([] { return dynamic_cast<QMSoundSaveController *>(dialogInFront()); }));
    dynamic_cast<QMSoundSaveController *>(dialogInFront())->accept();
    EXPECT_TRUE(comesTrue([&] { return closed.has_value(); }));
    EXPECT_TRUE(*closed);
    EXPECT_EQ(open(folder.filePath("a.mixing.velm"))->tracks().size(), 2U);
}

TEST_F(Saving, TellsWhatIsTooLoud) {
    const auto steady = [](auto level) { return trackOf(dataOf(std::vector(100, level))); };
    const struct {
        const char *what;
        QMSoundDocument::Tracks tracks;
        const char *excess; ///< decibels above full scale; null: the mix isn't too loud
    } cases[] = {
        {"a mix", {steady(int16_t(25'000)), steady(int16_t(25'000))}, "3.7 dB"},
        {"a mix that is hardly too loud", {steady(int16_t(19'000)), steady(int16_t(19'000))}, "1.3 dB"},
        {"a mix that fits", {steady(int16_t(16'000)), steady(int16_t(16'000))}, nullptr},
        {"one track of floats", {steady(2.0F)}, "6.0 dB"}};
    for (const auto &[what, tracks, excess] : cases) {
        const auto document = QMSoundDocument::documentFromTracks(tracks);
        document->saveWith(folder.filePath("a.mixing"), SaveKind::SaveTo, {std::make_shared<MixingFormat>()});
        EXPECT_TRUE(comesTrue([&] { return dialogInFront() || !document->isSaving(); })) << what;
        const auto *alert = qobject_cast<QMessageBox *>(dialogInFront());
        ASSERT_EQ(alert != nullptr, excess != nullptr) << what;
        if (alert) {
            EXPECT_TRUE(alert->informativeText().contains(excess)) << alert->informativeText().toStdString();
            click(dialogInFront(), "Cancel");
        }
        EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); })) << what;
        EXPECT_EQ(QFile::remove(folder.filePath("a.mixing")), !excess) << what;
    }
}

TEST_F(Saving, ClosesWhatIsTooLoudOnceTheUserAgrees) {
    const auto document = QMSoundDocument::documentFromTracks({trackOf(dataOf(std::vector(100, 2.0F)))});
    document->saveWith(folder.filePath("a.mixing"), SaveKind::SaveAs, {std::make_shared<MixingFormat>()});
    std::optional<bool> closed;
    document->askToClose([&](bool isClosed) { closed = isClosed; });
    EXPECT_TRUE(comesTrue([] { return dialogInFront(); }));
    EXPECT_FALSE(closed.has_value()) << "nobody could turn it down any more";
    click(dialogInFront(), "Save");
    EXPECT_TRUE(comesTrue([&] { return closed == true; }));
}

TEST_F(Saving, KeepsTheTagsOfADocumentWithoutTracks) {
    const QString path = folder.filePath("a.velm");
    const auto task = QMTaskController::taskWithName("");
    ASSERT_TRUE(known.velmora->writer()->writeTracks({}, path, {{"QMTitle", "Before"}}, *task));
    const auto document = open(path);
    EXPECT_EQ(document->tracks().size(), 0U);
    setTitle(*document, "After");
    save(*document);
    EXPECT_FALSE(document->isEdited());
    EXPECT_EQ(open(path)->metadata()["QMTitle"], "After");
}

TEST_F(Saving, AsksWhereAndForgetsWhatWasCancelled) {
    const auto document = QMSoundDocument::documentFromTracks({trackOf(dataOf<int16_t>({1, 2, 3}))}, {},
                                                              {{"QMTitle", "Now/Then"}});
    const auto askWhere = [&] {
        platform::perform({.command = "saveDocument:"}, document.get());
        auto *panel = dynamic_cast<QMSoundSaveController *>(dialogInFront());
        panel->setDirectory(folder.path());
        return panel;
    };
    const auto format = known.velmora;
    document->setFormat(format);
    QMSoundSaveController *panel = askWhere();
    QTest::keyClick(panel->findChild<QWidget *>("formatsButton"), Qt::Key_End);
    EXPECT_NE(panel->format(), format);
    panel->reject();
    EXPECT_EQ(document->format(), format);

    panel = askWhere();
    EXPECT_EQ(panel->format(), format);
    panel->accept();
    EXPECT_TRUE(comesTrue([&] { return !document->isEdited(); }));
    EXPECT_EQ(document->path(), folder.filePath("Now-Then." + format->defaultExtension()));
    EXPECT_TRUE(QFile::exists(document->path()));
}

TEST_F(Saving, AsksBeforeAFileLosesSomething) {
    const auto document = saved("a.titled");
    const QByteArray before = *platform::readFile(document->path());
    document->addTrack(trackOf(dataOf<int16_t>({1, 2, 3})));
    for (const QString answer : {"Cancel", "Save"}) {
        platform::perform({.command = "saveDocument:"}, document.get());
        ASSERT_TRUE(comesTrue([] { return dialogInFront(); }));
        EXPECT_EQ(
            qobject_cast<QMessageBox *>(dialogInFront())->informativeText(),
            "The tracks will become channels of one file, and not a mix. For that, choose Track > Bounce "
            "to New Document first.");
        click(dialogInFront(), answer);
        EXPECT_TRUE(comesTrue([&] { return !dialogInFront() && !document->isSaving(); }));
        EXPECT_EQ(*platform::readFile(document->path()) == before, answer == "Cancel");
        EXPECT_EQ(document->isEdited(), answer == "Cancel");
    }
    // The user has agreed to the loss of the tracks already, so this save doesn't ask.
    setTitle(*document, "The same sound");
    save(*document);
    EXPECT_FALSE(document->isEdited());
}

TEST_F(Saving, NamesWhatOnlyTheOldFileHas) {
    const auto document = saved("a.titled");
    const auto alert = [] {
        const auto *box = qobject_cast<QMessageBox *>(dialogInFront());
        return box ? box->informativeText() : QString();
    };
    const auto remember = [&](const char *key, const QVariant &value) {
        QVariantMap metadata = document->metadata();
        metadata[key] = value;
        document->setMetadata(metadata);
    };
    deleteFrames(*document, 0, 1);
    save(*document);
    EXPECT_EQ(alert(), QString()) << "it is what it was";

    QVariantMap metadata = document->metadata();
    notePart(metadata, FilePart::CueSheet);
    document->setMetadata(metadata);
    setTitle(*document, "Its tags alone");
    save(*document);
    EXPECT_EQ(alert(), QString()) << "the rest stays";

    deleteFrames(*document, 0, 1);
    remember("QMWaveCodecID", qint64(platform::fourChars("ulaw")));
    platform::perform({.command = "saveDocument:"}, document.get());
    EXPECT_TRUE(comesTrue([] { return dialogInFront(); }));
    EXPECT_TRUE(alert().contains("cue sheet"));
    EXPECT_TRUE(alert().contains("without any loss"));
    click(dialogInFront(), "Save");
    EXPECT_TRUE(comesTrue([&] { return !dialogInFront() && !document->isEdited(); }));

    deleteFrames(*document, 0, 1);
    save(*document);
    EXPECT_EQ(alert(), QString()) << "nothing more is lost";
}

TEST_F(Saving, KeepsTheOldFileWhereOnlyItsTagsCouldBeNew) {
    const auto document = saved("a.titled");
    QVariantMap metadata = document->metadata();
    notePart(metadata, FilePart::CueSheet);
    document->setMetadata(metadata);
    const QByteArray before = *platform::readFile(document->path());
    TitledFormat::refusesTags = true;
    setTitle(*document, "New");
    save(*document);
    EXPECT_TRUE(comesTrue([] { return dialogInFront(); }));
    click(dialogInFront(), "Cancel");
    EXPECT_EQ(*platform::readFile(document->path()), before);
    EXPECT_TRUE(document->isEdited());

    // Without a cue sheet, the whole file can be written anew without a loss.
    forgetParts(metadata);
    document->setMetadata(metadata);
    setTitle(*document, "New");
    save(*document);
    TitledFormat::refusesTags = false;
    EXPECT_FALSE(document->isEdited());
}

TEST_F(Saving, BeginsAFileWhereTheTimelineDoes) {
    const auto track = trackOf(dataOf<int16_t>({1, 2, 3}));
    track->setOffset(2);
    const auto task = QMTaskController::taskWithName("");
    const QString path = folder.filePath("a.mixing");
    ASSERT_TRUE(MixingFormat().writer()->writeTracks({track}, path, {{"QMBitdepth", 16}}, *task));
    EXPECT_THAT(soundOf(*open(path)), ElementsAre(0, 0, 1, 2, 3));
}

TEST_F(Saving, EndsWhenAWriterBreaks) {
    const auto document = saved("a.titled");
    const QByteArray before = *platform::readFile(document->path());
    deleteFrames(*document, 0, 1);
    TitledFormat::fails = true;
    save(*document);
    TitledFormat::fails = false;
    EXPECT_TRUE(comesTrue([] { return dialogInFront(); }));
    dialogInFront()->close();
    EXPECT_EQ(*platform::readFile(document->path()), before);
    EXPECT_TRUE(document->isEdited());
    save(*document);
    EXPECT_FALSE(document->isEdited());
}

} // namespace

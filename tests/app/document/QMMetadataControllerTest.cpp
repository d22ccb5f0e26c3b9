/*
 * Operates the metadata sheet of a document as a user would, by typing, dropping, pasting and
 * pressing OK, and then looks at the document's metadata, its undo steps and its saved files. A
 * test makes or opens a document, opens the sheet over it and enters values by the settings key of
 * a field. The values reach the document when OK closes the sheet, which is why the checks come
 * after pressOK.
 */
#include "app/document/QMMetadataController.h"

#include "app/document/ArtworkView.h"
#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "framework/formats/Artwork.h"
#include "framework/services/QMUndoManager.h"
#include "tests/app/document/KnownFormats.h"
#include "tests/support/Hands.h"
#include "tests/support/Judge.h"
#include "tests/support/Samples.h"

#include <QClipboard>
#include <QComboBox>
#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QScreen>
#include <QTabWidget>
#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace {

struct Information : testing::Test {
    ~Information() override {
        // The loop runs over a copy, because closing a document changes the shared list.
        for (const auto &document : std::vector(Documents::shared().all()))
            document->close();
        // Objects given to deleteLater are deleted when such an event is handled. Sending these
        // events here keeps widgets of one test from living on into the next.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    static std::shared_ptr<QMSoundDocument> documentWith(const QVariantMap &metadata) {
        return QMSoundDocument::documentFromTracks({trackOf(dataOf<int16_t>({1, -2, 3, -4, 5, -6, 7, -8}))},
                                                   "Song", metadata);
    }
    // Returns null if the dialog in front isn't the metadata sheet.
    static QMMetadataController *open(const std::shared_ptr<QMSoundDocument> &document) {
        QMMetadataController::runMetadata(document);
        return dynamic_cast<QMMetadataController *>(dialogInFront());
    }
    /// Types a text into the field of a tag, which may lie on any page.
    static void enter(const QWidget *sheet, const QString &key, const QString &text) {
        for (auto *field : sheet->findChildren<QWidget *>()) {
            if (field->property("settingsKey") != key)
                continue;
            // The page with the field has to be in front before typing, since a widget on a hidden
            // page can't be used by hand. isAncestorOf finds the page however deeply the field is
            // nested in it.
            auto *pages = sheet->findChild<QTabWidget *>();
            for (int page = 0; page < pages->count(); ++page)
                if (pages->widget(page)->isAncestorOf(field))
                    pages->setCurrentIndex(page);
            // With an empty text there is nothing to type, so the Delete key is passed along to
            // clear the field. Returning here also means that the failure below is reached just
            // when no field has the key.
            return type(field, text, text.isEmpty() ? Qt::Key_Delete : Qt::Key_unknown);
        }
        ADD_FAILURE() << "No field for " << key.toStdString();
    }
    static ArtworkView *artworkIn(const QWidget *sheet) {
        for (auto *each : sheet->findChildren<QWidget *>())
            if (auto *found = dynamic_cast<ArtworkView *>(each))
                return found;
        return nullptr;
    }
    static void pressOK() {
        click(dialogInFront(), "OK");
        EXPECT_FALSE(dialogInFront());
    }

    const QTemporaryDir folder;
};

// Mixes texts, a float, an integer and a picture, so that the tests notice when a value passes
// through a text field and comes back changed. The bit depth and the encoder are never entered,
// but have to survive an edit.
const QVariantMap tags = {{"QMTitle", "Evening"},    {"QMBeats", 120.5F},
                          {"QMYear", 1999}, // the tags of files may be numbers
                          {"QMComment", "One\nTwo"}, {"QMArtwork", QImage(3, 3, QImage::Format_RGB32)},
                          {"QMBitdepth", 16},        {"QMEncoder", "Other"}};

TEST_F(Information, TakesTheTitleAtOnce) {
    const auto document = documentWith({});
    ASSERT_TRUE(open(document)->focusWidget());
    // The keys go to whatever has the focus after opening. No field is chosen first, so the title
    // is filled only if the sheet focuses it by itself.
    QTest::keyClicks(dialogInFront()->focusWidget(), "Harbour");
    pressOK();
    EXPECT_EQ(document->metadata()["QMTitle"], "Harbour");
}

TEST_F(Information, FitsOnTheScreenWithALongNameWithoutSpaces) {
    // This makes a name of 204 characters with no space at which a label could wrap.
    const QString path = folder.filePath(QString("Interview_").repeated(20) + ".wav");
    const KnownFormats formats;
    // With -n, sox reads no input file and writes a tenth of a second of silence.
    outputOf("sox", {"-n", path, "trim", "0", "0.1"});
    const auto document = QMSoundDocument::openFile(path);
    ASSERT_TRUE(comesTrue([&] { return document->isReady(); }));
    const QWidget *sheet = open(document);
    EXPECT_LT(sheet->width(), sheet->screen()->availableSize().width());
    pressOK();
}

TEST_F(Information, ChangesNothingWhenNothingWasEntered) {
    const auto document = documentWith(tags);
    const auto state = document->state();
    QWidget *sheet = open(document);
    // Typing another tempo and then the old one again leaves the field as it was, which must not
    // count as a change, nor may retyping the year that is stored as a number.
    enter(sheet, "QMBeats", "99");
    enter(sheet, "QMBeats", "120.5");
    enter(sheet, "QMYear", "1999");
    pressOK();
    EXPECT_EQ(document->metadata(), tags);
    EXPECT_EQ(document->state(), state);
}

TEST_F(Information, ChangesWhatWasEnteredInOneStep) {
    const auto document = documentWith(tags);
    QWidget *sheet = open(document);
    enter(sheet, "QMTitle", "Morning");
    enter(sheet, "QMTrack", "3 / 12");
    enter(sheet, "QMComment", "");
    enter(sheet, "QMBeats", "99,5");
    // What is expected builds on the metadata that was set while the sheet was open. If OK wrote
    // back everything that the sheet read when it opened, QMFilesize would be lost.
    QVariantMap saved = tags;
    saved["QMFilesize"] = 1000;
    // A save that ends while the sheet is open changes the metadata.
    document->setMetadata(saved);
    pressOK();
    QVariantMap expected = saved;
    expected["QMTitle"] = "Morning";
    // Spaces around the slash are dropped, a decimal comma is understood as in 99,5, and an
    // emptied field removes its key instead of storing an empty text.
    expected["QMTrack"] = "3/12";
    expected["QMBeats"] = 99.5F;
    expected.remove("QMComment");
    EXPECT_EQ(document->metadata(), expected);
    EXPECT_EQ(document->undoManager()->undoName(), "Change Metadata");
    document->undoManager()->undo();
    EXPECT_EQ(document->metadata(), saved);
    // Four entries make a single step, and the metadata set from outside isn't a step of its own.
    EXPECT_FALSE(document->undoManager()->canUndo());
}

/// A picture file is stored in the sound's file unchanged.
TEST_F(Information, TakesArtworkThatIsDroppedPastedAndRemoved) {
    const QString path = folder.filePath("cover.jpg");
    QImage picture(40, 20, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(path, "JPG"));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // The raw bytes are kept for comparison, because compressing the picture again as JPEG could
    // give a different file even if it looks the same.
    const QByteArray bytes = file.readAll();

    const auto document = documentWith({});
    const auto artwork = [&] { return document->metadata()["QMArtwork"].value<QImage>(); };

    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(path)});
    ArtworkView *target = artworkIn(open(document));
    // A drop follows a drag that has entered the widget, so both events are sent in this order.
    // They refer to the same data, which has to outlive them.
    QDragEnterEvent enter({5, 5}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(target, &enter);
    QDropEvent drop({5, 5}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(target, &drop);
    pressOK();
    EXPECT_EQ(fileOfArtwork(artwork()), bytes);

    QImage other(10, 10, QImage::Format_RGB32);
    other.fill(Qt::blue);
    // This picture comes from the clipboard without a file. Its size of 10 x 10 tells it apart
    // from the dropped one of 40 x 20.
    QApplication::clipboard()->setImage(other);
    ArtworkView *pasted = artworkIn(open(document));
    pasted->setFocus();
    QTest::keyClick(pasted, Qt::Key_V, Qt::ControlModifier);
    pressOK();
    EXPECT_EQ(artwork().size(), QSize(10, 10));

    QTest::keyClick(artworkIn(open(document)), Qt::Key_Delete);
    pressOK();
    EXPECT_FALSE(document->metadata().contains("QMArtwork"));
    // Each OK is a step of its own, so one undo brings back the pasted picture and not the dropped
    // one.
    document->undoManager()->undo();
    EXPECT_EQ(artwork().size(), QSize(10, 10));
}

/// All tags of the sheet can be read from the saved file, and the samples stay the same.
TEST_F(Information, SavesAllTagsAndLeavesTheSoundAlone) {
    const KnownFormats formats;
    for (const auto &format : formats.formats) {
        const auto document = documentWith({});
        const QString path = folder.filePath("song." + format->defaultExtension());
        // Saving goes on after the call returns, so the file may be read only when the document
        // has finished.
        const auto save = [&] { EXPECT_TRUE(comesTrue([&] { return !document->isSaving(); })); };
        document->saveWith(path, Document::SaveKind::SaveAs, {format});
        save();
        const bool isWave = format == formats.wave;
        // The raw output holds the samples without the header and tags, so it has to stay equal
        // although the file itself changes. It is taken just for the wave file.
        const QByteArray before = isWave ? outputOf("sox", {path, "-t", "raw", "-"}) : QByteArray();

        QWidget *sheet = open(document);
        QVariantMap entered;
        int number = 0;
        // The keys are collected from the sheet itself, so a new field is tested as soon as it
        // exists. Numbered texts such as \"Tag 1\" and \"Tag 2\" differ from each other, which
        // reveals a tag that is stored under the wrong key. Tempo and year get numbers instead.
        for (const QWidget *field : sheet->findChildren<QWidget *>())
            if (const QString key = field->property("settingsKey").toString(); !key.isEmpty())
                entered[key] = key == "QMBeats"  ? "123"
                               : key == "QMYear" ? "2024"
                                                 : "Tag " + QString::number(++number);
        EXPECT_EQ(entered.size(), 19);
        for (auto tag = entered.begin(); tag != entered.end(); ++tag)
            enter(sheet, tag.key(), tag->toString());
        // The track number loses its spaces when it is entered, so \"Tag 7\" would come back as
        // \"Tag7\".
        entered["QMTrack"] = entered["QMTrack"].toString().remove(' ');
        pressOK();
        platform::perform({.command = "saveDocument:"}, document.get());
        save();
        if (isWave)
            EXPECT_EQ(outputOf("sox", {path, "-t", "raw", "-"}), before);

        // A second document reads the file anew, so the comparison doesn't see the tags that the
        // first one still holds in memory.
        const auto reopened = QMSoundDocument::openFile(path);
        ASSERT_TRUE(comesTrue([&] { return reopened->isReady(); }));
        for (auto tag = entered.begin(); tag != entered.end(); ++tag)
            EXPECT_EQ(reopened->metadata()[tag.key()].toString(), tag->toString())
                << tag.key().toStdString() << " in " << format->formatName().toStdString();
        EXPECT_EQ(samplesOf(*document->tracks()[0]), (std::vector<int16_t>{1, -2, 3, -4, 5, -6, 7, -8}));
    }
}

} // namespace

/*
 * Takes sonogram documents through their life: made from a sound, clicked, zoomed, played, saved,
 * opened again and exported as pictures. The fixture supplies a stereo sound and a temporary
 * folder, and its helpers wait for work that ends later, such as making a sonogram or saving it. A
 * sonogram covers the selected part of its source, so its positions count from the start of that
 * part. Documents and user defaults are shared by the whole process, so the fixture closes the
 * documents, and tests that change defaults reset them.
 */
#include "app/analysis/QMSonogramDocument.h"

#include "app/analysis/QMSonogramController.h"
#include "app/analysis/QMSonogramView.h"
#include "app/analysis/SonogramPlot.h"
#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/base/KeyedArchive.h"
#include "platform/base/PropertyList.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Hands.h"
#include "tests/support/Judge.h"
#include "tests/support/Playing.h"

#include <QFileDialog>
#include <QMessageBox>
#include <QTemporaryDir>

using platform::UserDefaults;

void loadAnalysis();
void loadWindow();

namespace {

// Gives each test a sound of its own and closes all documents afterwards. The members outlive the
// body of the destructor, so the folder still exists while the documents close.
struct QMSonogramDocumentTest : testing::Test {
    QMSonogramDocumentTest() {
        // A static local is set up only once, so both loaders run for the first test of the
        // process and not again.
        [[maybe_unused]] static const bool loaded = (loadAnalysis(), loadWindow(), true);
        std::vector<int16_t> samples;
        // The left channel climbs by 7 a frame and wraps around at the limits of 16 bits. The
        // right one climbs faster and faster. Its square needs 64 bits, since 60000 * 60000 is
        // more than an int holds.
        for (int i = 0; i < 60000; ++i)
            samples.insert(samples.end(), {int16_t(i * 7), int16_t(int64_t(i) * i / 9000)});
        source = QMSoundDocument::documentFromTracks({trackOf(dataOf(samples, 2))}, "Song");
        // The present state counts as the saved one, so the sound is an unchanged document when it
        // is closed.
        source->setSaved(source->state());
    }
    ~QMSonogramDocumentTest() override {
        // This ends only because a closed document leaves the list. Going from the back closes the
        // later documents first.
        while (!Documents::shared().all().empty())
            Documents::shared().all().back()->close();
    }

    // Returns null if the last document is of another type, which makeSonogram() uses to wait. The
    // list must not be empty.
    static std::shared_ptr<QMSonogramDocument> newest() {
        return std::dynamic_pointer_cast<QMSonogramDocument>(Documents::shared().all().back());
    }
    // Waits until a sonogram is the last document. Only the type is looked at, so an older
    // sonogram in that place would be taken for the new one.
    std::shared_ptr<QMSonogramDocument> makeSonogram() const {
        QMSonogramDocument::makeSonogramFromDocument(*source);
        EXPECT_TRUE(comesTrue([] { return newest() != nullptr; }));
        return newest();
    }
    // Saving reports its result through a callback, so this waits until there is one. A save that
    // never reports fails the test and counts as not done.
    bool saves(Document &document, const QString &name) const {
        std::optional<bool> saved;
        document.save(pathOf(name), Document::SaveKind::SaveTo, [&](bool done) { saved = done; });
        EXPECT_TRUE(comesTrue([&] { return saved.has_value(); }));
        return saved.value_or(false);
    }
    QString pathOf(const QString &name) const { return folder.filePath(name); }
    // Needs a file "a.velsono" that was saved before, since value() has nothing to return without
    // one.
    QVariantMap archive() const {
        return platform::readArchive(platform::readFile(pathOf("a.velsono")).value()).value().toMap();
    }

    const QTemporaryDir folder;
    std::shared_ptr<QMSoundDocument> source;
};

} // namespace

TEST_F(QMSonogramDocumentTest, LeadsToTheMomentInTheSoundUntilThatChanges) {
    const auto sound = source->currentTrack()->sound();
    // Only these 40000 frames go into the sonogram.
    sound->setSelection({10000, 50000});
    const auto sonogram = makeSonogram();
    EXPECT_EQ(sonogram->displayName(), "Sonogram for 'Song'");
    EXPECT_EQ(sonogram->sound()->length(), 40000);

    const auto *view = dynamic_cast<QMSonogramController *>(sonogram->window())->plot().view();
    QTest::mouseClick(const_cast<QMSonogramView *>(view), Qt::LeftButton, {}, {100, 50});
    // The view counts from the start of the sonogram, which is frame 10000 of the sound. The click
    // leaves an empty selection at that frame.
    const auto position = int64_t(10000 + view->screenToPos(100));
    EXPECT_NEAR(double(sound->selection().start()), double(position), 1);
    EXPECT_TRUE(sound->selection().isEmpty());

    // The new frames lie before the part that is shown and don't change the length. Even so, the
    // sonogram no longer matches its source, and a click must leave the selection alone.
    sound->replace({0, 10}, steady(0, 10, 2));
    const QMSoundSelection before = sound->selection();
    QTest::mouseClick(const_cast<QMSonogramView *>(view), Qt::LeftButton, {}, {10, 50});
    EXPECT_EQ(sound->selection(), before);
}

TEST_F(QMSonogramDocumentTest, IsZoomedWithKeysAroundWhatIsSeen) {
    const auto sonogram = makeSonogram();
    auto *window = dynamic_cast<QMSonogramController *>(sonogram->window());
    activate(*window);
    // The zoom level is the number of frames in a point, so a smaller one shows more detail. At
    // first all 60000 frames are visible.
    const double whole = window->zoomLevel(), middle = window->leftPos() + window->viewWidth() / 2;
    EXPECT_NEAR(window->viewWidth(), 60000, 1);
    const auto press = [window](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        // The keys go to the window's handle, from where Qt passes them on to the widget that has
        // the focus.
        QTest::keyClick(window->windowHandle(), key, modifiers);
    };
    press(Qt::Key_Plus);
    press(Qt::Key_Plus);
    // Each press divides the level by 1.7. The middle may shift by no more than one point of the
    // first zoom level.
    EXPECT_NEAR(window->zoomLevel(), whole / 1.7 / 1.7, 0.01);
    EXPECT_NEAR(window->leftPos() + window->viewWidth() / 2, middle, whole);
    // With Alt, the key 2 stores the present zoom level. Without it, further down, the key brings
    // that level back after the whole sonogram was shown.
    press(Qt::Key_2, Qt::AltModifier);
    press(Qt::Key_End);
    EXPECT_NEAR(window->rightPos(), 60000, whole);
    platform::perform({.command = "jumpToDocument:"}, window);
    EXPECT_NEAR(window->zoomLevel(), whole, 0.01);
    press(Qt::Key_2);
    EXPECT_NEAR(window->zoomLevel(), whole / 1.7 / 1.7, 0.01);
    // The stored level is kept in the user defaults and would otherwise reach later tests.
    UserDefaults::standard().setValue("QMZoomLevel2", {});
}

TEST_F(QMSonogramDocumentTest, IsTheSameAfterItWasSaved) {
    const auto saved = makeSonogram();
    saved->parameters().setValue("gain", 20);
    saved->parameters().setValue("logFFTSize", 11);
    saved->parameters().setValue("logScale", true);
    auto *window = dynamic_cast<QMSonogramController *>(saved->window());
    // The position and zoom level are saved too, and are compared after opening.
    window->scrollToZoom(5000, 20);
    ASSERT_TRUE(saves(*saved, "a.velsono"));

    // Python reads the archive independently of the program's own reader. The longest byte string
    // holds the samples as mono floats: 60000 frames * 4 bytes = 240000. Bytes 400 to 403 are
    // frame 100, where the left channel is 100 * 7 = 700 and the right one 100 * 100 / 9000 = 1.
    // Their mean, divided by 32768, is (700 + 1) / 65536.
    outputOf("python3", {"-c", R"(
import plistlib, sys, struct
objects = plistlib.load(open(sys.argv[1], 'rb'))['$objects']
samples = max((o for o in objects if isinstance(o, bytes)), key=len)
assert len(samples) == 240000, len(samples)
assert abs(struct.unpack('<f', samples[400:404])[0] - (700 + 1) / 65536) < 1e-4
)",
                         pathOf("a.velsono")});

    // Changing the parameters also changed the defaults. They are reset before the file is opened,
    // so that the values found afterwards can only come from the file.
    for (const char *key : {"QMSonoGain", "QMSonoFFTSize", "QMLogarithmicScale"})
        UserDefaults::standard().setValue(key, {});
    const auto opened =
        std::dynamic_pointer_cast<QMSonogramDocument>(QMSonogramDocument::openFile(pathOf("a.velsono")));
    // openFile() returns the document before its contents are read, and the window appears later.
    ASSERT_TRUE(comesTrue([&] { return opened->window() != nullptr; }));
    EXPECT_EQ(opened->parameters().look().gain, 20);
    EXPECT_EQ(opened->parameters().look().analysis, saved->parameters().look().analysis);
    EXPECT_EQ(opened->parameters().look().colors, saved->parameters().look().colors);
    const auto *view = dynamic_cast<QMSonogramController *>(opened->window());
    EXPECT_EQ(view->zoomLevel(), 20);
    EXPECT_EQ(view->leftPos(), 5000);
    // The document's settings don't become those of new sonograms.
    EXPECT_FALSE(UserDefaults::standard().boolean("QMLogarithmicScale"));
    // With the key reset, this is the built-in gain and not the 20 of the file.
    EXPECT_EQ(UserDefaults::standard().number("QMSonoGain"), 10);
}

TEST_F(QMSonogramDocumentTest, OpensSavedOnesOfSoundsWithLowRates) {
    // The sound has 5000 frames in one channel at only 100 Hz, a rate that the file must keep and
    // the reader must accept.
    source = QMSoundDocument::documentFromTracks({trackOf(dataOf(std::vector<int16_t>(5000), 1, 100))});
    ASSERT_TRUE(saves(*makeSonogram(), "a.velsono"));
    const auto opened =
        std::dynamic_pointer_cast<QMSonogramDocument>(QMSonogramDocument::openFile(pathOf("a.velsono")));
    ASSERT_TRUE(comesTrue([&] { return opened->window() != nullptr; }));
    EXPECT_EQ(opened->sound()->quality().rate(), 100);
}

TEST_F(QMSonogramDocumentTest, RefusesFilesThatMakeNoSense) {
    ASSERT_TRUE(saves(*makeSonogram(), "a.velsono"));
    // One intact archive is the base, and with() replaces a single value in a copy of it. So each
    // archive made that way is refused for that one value.
    const QVariantMap right = archive();
    const auto with = [&](const QString &key, const QVariant &value) {
        QVariantMap changed = right;
        changed[key] = value;
        return platform::writeArchive(changed).value();
    };
    // The samples are stored as mono floats of 32 bits, so two channels, no bits or a negative
    // rate can't describe them.
    const auto format = [&](double rate, int bits, int channels) {
        return with("soundFormat", QVariantMap{{"rate", rate}, {"bits", bits}, {"channels", channels}});
    };
    const QByteArray damaged[] = {"",
                                  "bplist00 and nothing else",
                                  platform::writeArchive(QVariant(7)).value(),
                                  format(44100, 32, 2),
                                  format(44100, 0, 1),
                                  format(-1, 32, 1),
                                  with("soundData", QByteArray()),
                                  with("logFFTSize", 60),
                                  with("logImageSize", -3),
                                  with("pixels", 0.0),
                                  with("range", std::numeric_limits<double>::quiet_NaN())};
    // A refused document must leave the list again, so the count has to return to this number.
    const auto count = Documents::shared().all().size();
    for (const QByteArray &bytes : damaged) {
        ASSERT_TRUE(platform::writeFile(pathOf("b.velsono"), bytes));
        // The call succeeds even for a damaged file, because the refusal only comes later, as a
        // dialog.
        ASSERT_TRUE(QMSonogramDocument::openFile(pathOf("b.velsono")));
        // The difference of the pointers is the index of the failing entry in the array.
        ASSERT_TRUE(comesTrue([] { return dialogInFront() != nullptr; })) << &bytes - damaged;
        EXPECT_EQ(qobject_cast<QMessageBox *>(dialogInFront())->text(), "“b.velsono” can't be opened.");
        dialogInFront()->close();
        EXPECT_TRUE(comesTrue([&] { return Documents::shared().all().size() == count; }));
    }
    // The FFT size of 60 in one of the files must not have reached the defaults.
    EXPECT_EQ(UserDefaults::standard().integer("QMSonoFFTSize"), 10);
}

/// Other programs tell the type of each file.
TEST_F(QMSonogramDocumentTest, WritesThePicturesThatTheirNamesPromise) {
    const auto sonogram = makeSonogram();
    const struct {
        const char *name, *format;
    } kinds[] = {{"a.tiff", "TIFF"}, {"a.gif", "GIF"}, {"a.jpg", "JPEG"}, {"a.bmp", "BMP"}};
    for (const auto &[name, format] : kinds) {
        ASSERT_TRUE(saves(*sonogram, name));
        // ImageMagick prints the format that it finds in the contents, followed by the width, so a
        // wrong type can't hide behind the right suffix.
        const QString found = outputOf("identify", {"-format", "%m %w", pathOf(name)});
        EXPECT_TRUE(found.startsWith(format)) << found.toStdString();
    }
    ASSERT_TRUE(saves(*sonogram, "a.pdf"));
    // Without a name for its output, pdftoppm writes the page to standard output. "P6" begins a
    // binary PPM picture, so the PDF could be drawn.
    EXPECT_TRUE(outputOf("pdftoppm", {"-r", "20", pathOf("a.pdf")}).startsWith("P6"));
    // A PNG brings up a dialog first. saves() would wait for a result while the dialog waits for
    // an answer, so save() is called directly.
    sonogram->save(pathOf("a.png"), Document::SaveKind::SaveTo);
    ASSERT_TRUE(comesTrue([] { return dialogInFront() != nullptr; }));
    click(dialogInFront(), "Cancel");
    EXPECT_FALSE(QFile::exists(pathOf("a.png")));
}

TEST_F(QMSonogramDocumentTest, PlaysFromThePlayHeadToItsEnd) {
    FakeDevices devices;
    source = QMSoundDocument::documentFromTracks({ramp(48000)}, "Ramp");
    // The sonogram begins at frame 24000 and is 24000 frames long. The play head, set to 12000, is
    // therefore at frame 36000 of the sound.
    source->currentTrack()->sound()->setSelection({24000, 48000});
    const auto sonogram = makeSonogram();
    sonogram->playback().setPlayerPos(12000);
    platform::perform({.command = "togglePause:"}, sonogram.get());
    EXPECT_TRUE(sonogram->playback().isPlaying());
    run(devices, *sonogram->playback().player(), 0.2);
    // The ramp rises by 1 / 48000 a frame, so a sample tells which frame it came from. The one at
    // 2400 must be frame 24000 + 12000 + 2400 = 38400, or 0.8.
    EXPECT_NEAR(double(devices.played("speaker", 0).at(2400)), (24000 + 12000 + 2400) / 48000.0, 0.001);
    // Both runs together take longer than the 12000 frames that were left. Playing stops at the
    // end, and the play head goes back to the start.
    run(devices, *sonogram->playback().player(), 0.2);
    EXPECT_TRUE(comesTrue([&] { return !sonogram->playback().isPlaying(); }));
    EXPECT_EQ(sonogram->playback().playerPos(), 0);
}

TEST_F(QMSonogramDocumentTest, OffersAPictureOfWhatIsTooLongForAFile) {
    // As floats of four bytes, 2^30 frames would take 4 GiB in the file.
    const QMSoundData silence = QMSoundData::silence(QMSoundQuality(44100, 2, 1), 1 << 30);
    source = QMSoundDocument::documentFromTracks({trackOf(silence)}, "Long");
    source->setSaved(source->state());
    const auto sonogram = makeSonogram();
    platform::perform({.command = "saveDocumentAs:"}, sonogram.get());
    ASSERT_TRUE(comesTrue([] { return dialogInFront() != nullptr; }));
    EXPECT_EQ(qobject_cast<QMessageBox *>(dialogInFront())->text(), "This sonogram is too long to be saved.");
    // This button leads on to a file dialog, in which PDF is chosen already.
    click(dialogInFront(), "Save a Picture...");
    ASSERT_TRUE(comesTrue([] { return qobject_cast<QFileDialog *>(dialogInFront()); }));
    EXPECT_EQ(qobject_cast<QFileDialog *>(dialogInFront())->selectedNameFilter(), "PDF Document (*.pdf)");
    dialogInFront()->close();
}

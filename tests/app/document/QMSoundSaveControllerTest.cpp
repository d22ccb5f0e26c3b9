#include "app/document/QMSoundSaveController.h"

#include "tests/app/document/KnownFormats.h"
#include "tests/support/Hands.h"
#include "tests/support/Samples.h"

#include <QComboBox>
#include <QLineEdit>
#include <QTemporaryDir>
#include <gmock/gmock.h>

/// Moves through the menu of formats with a key. Velmora is its first entry, and WAV its last.
static void chooseFormat(QMSoundSaveController &panel, Qt::Key key) {
    QTest::keyClick(panel.findChild<QWidget *>("formatsButton"), key);
}

TEST(QMSoundSaveController, GivesNamesTheExtensionOfTheFormat) {
    const KnownFormats known;
    QMSoundSaveController panel({{}, {}, known.wave}, nullptr);
    panel.show();
    const auto *name = panel.findChild<QLineEdit *>("fileNameEdit");
    const struct {
        const char *proposed, *inWave, *inVelmora;
    } cases[] = {{"Song", "Song.wav", "Song.velm"},
                 {"Song.velm", "Song.wav", "Song.velm"},
                 {"Song.BWF", "Song.BWF", "Song.velm"},
                 {"Take 1.5", "Take 1.5.wav", "Take 1.5.velm"}};
    for (const auto &[proposed, inWave, inVelmora] : cases) {
        chooseFormat(panel, Qt::Key_End);
        panel.setName(proposed);
        EXPECT_EQ(name->text(), inWave);
        chooseFormat(panel, Qt::Key_Home);
        EXPECT_EQ(name->text(), inVelmora);
    }
}

/// A format may keep extensions that it doesn't offer, as FLAC keeps "oga".
TEST(QMSoundSaveController, KeepsAnExtensionThatTheFileHasAlready) {
    struct Both : QMWaveFormat {
        QString formatName() const override { return "Both"; }
        QStringList validExtensions() const override { return {"both"}; }
        QString defaultExtension() const override { return "both"; }
        QStringList keptExtensions() const override { return {"wav"}; }
    };
    const auto both = std::make_shared<Both>();
    const KnownFormats known(both);
    for (const auto &[own, proposed] : {std::pair("wav", "Song.wav"), {"both", "Song.both"}}) {
        QMSoundSaveController panel({{}, {}, both}, nullptr);
        panel.setOwnExtension(own);
        panel.setName("Song.wav");
        EXPECT_EQ(panel.findChild<QLineEdit *>("fileNameEdit")->text(), proposed);
        panel.setFormat(known.velmora);
        EXPECT_EQ(panel.findChild<QLineEdit *>("fileNameEdit")->text(), "Song.velm");
    }
}

TEST(QMSoundSaveController, AsksBeforeSomethingGetsLost) {
    const KnownFormats known;
    const QTemporaryDir folder;
    const auto track = trackOf(dataOf<int16_t>({1, 2, 3}));
    QMSoundSaveController panel({{track, track->duplicateTrack()}, {}, known.wave}, nullptr);
    panel.setDirectory(folder.path());
    activate(panel);
    const auto *warning = panel.findChild<QWidget *>("warningButton");
    EXPECT_TRUE(warning->isVisible());
    type(panel.findChild<QLineEdit *>("fileNameEdit"), "Song", Qt::Key_Return);
    ASSERT_TRUE(comesTrue([&] { return dialogInFront() && dialogInFront() != &panel; }));
    click(dialogInFront(), "Cancel");
    EXPECT_TRUE(comesTrue([] { return !dialogInFront(); }));
    EXPECT_TRUE(panel.isVisible());

    chooseFormat(panel, Qt::Key_Home);
    EXPECT_FALSE(warning->isVisible());
    type(panel.findChild<QLineEdit *>("fileNameEdit"), "Song", Qt::Key_Return);
    EXPECT_EQ(panel.result(), QDialog::Accepted);
    EXPECT_EQ(panel.selectedFiles(), QStringList(folder.filePath("Song.velm")));
    EXPECT_EQ(panel.format(), known.velmora);
}

TEST(QMSoundSaveController, TakesTheFormatOfTheExtensionThatIsTyped) {
    const KnownFormats known;
    const QTemporaryDir folder;
    QMSoundSaveController panel({{trackOf(dataOf<int16_t>({1, 2, 3}))}, {}, known.wave}, nullptr);
    panel.setDirectory(folder.path());
    panel.setName("Song 1.5");
    activate(panel);
    auto *name = panel.findChild<QLineEdit *>("fileNameEdit");
    EXPECT_EQ(name->selectedText(), "Song 1.5");
    QTest::keyClicks(name, "Take");
    EXPECT_EQ(name->text(), "Take.wav") << "the extension stays";
    QTest::keyClicks(name, ".velm");
    EXPECT_EQ(name->text(), "Take.velm") << "unless another one is typed";
    QTest::keyClick(name, Qt::Key_Return);
    EXPECT_EQ(panel.selectedFiles(), QStringList(folder.filePath("Take.velm")));
    EXPECT_EQ(panel.format(), known.velmora);
    panel.setName(folder.filePath("Other.velm"));
    EXPECT_EQ(name->selectedText(), "Other") << "typing keeps the folder, too";
}

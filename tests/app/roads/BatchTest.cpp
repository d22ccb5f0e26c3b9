#include "tests/app/roads/Roads.h"

#include <QImage>
#include <QLineEdit>

TEST_F(Roads, DoWithABatchWhatItsTabsSay) {
    write("a.wav", steady(10000, 10));
    QImage cover(4, 4, QImage::Format_RGB32);
    cover.fill(Qt::red);
    ASSERT_TRUE(cover.save(path("cover.png")));
    QWidget *window = opened("Tools", "New Batch Processor");
    choose(window->findChild<QAbstractButton *>("add"), "Amplify...");
    type("-20", Qt::Key_Return);
    choosePage(window, "Files");
    click(window, "Rename to:");
    type(window->findChild<QLineEdit *>("newName"), "b");
    choosePage(window, "Information");
    drop(window->findChild<QWidget *>("artwork"), {path("cover.png")});
    type(window->findChild<QLineEdit *>("title"), "Song");
    drop(window->findChild<QWidget *>("drop"), {path("a.wav")});
    ASSERT_TRUE(comesTrue([&] { return QFile::exists(path("b.wav")) || dialogInFront(); }));
    EXPECT_FALSE(dialogInFront());
    EXPECT_EQ(sampleIn(path("b.wav")), 1000);
    const auto format = QMSoundFormatManager::sharedInstance().formatForFile(path("b.wav"));
    const QVariantMap tags = format->metadataForFile(path("b.wav")).value_or(QVariantMap());
    EXPECT_EQ(tags["QMTitle"], "Song");
    EXPECT_TRUE(tags.contains("QMArtwork"));
}

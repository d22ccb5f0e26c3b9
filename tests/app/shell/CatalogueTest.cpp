#include "platform/system/Files.h"
#include "tests/support/Judge.h"

#include <QCoreApplication>
#include <QTemporaryDir>

TEST(Catalogue, HasATextForWhatStandsForOne) {
    const auto text = [](const char *context, const char *source) {
        return QCoreApplication::translate(context, source);
    };
    EXPECT_EQ(text("QMSoundDocument", "alac"), "Apple Lossless") << "whoever asks";
    EXPECT_EQ(text("QMVelmoraFormat", "Velmora"), "Velmora Document");
    EXPECT_EQ(text("MainMenu", "Velmora"), "Velmora") << "only the format is called otherwise";
    EXPECT_EQ(text("channels", "fl"), "Front Left");
    EXPECT_EQ(text("QMSoundDocument", "Merge Clips"), "Merge Clips") << "most texts are in the code";
}

TEST(Catalogue, CollectsEveryTextForATranslator) {
    const QTemporaryDir folder;
    const QString catalogue = folder.filePath("de.ts");
    outputOf(QT_TESTCASE_SOURCEDIR "/../tools/translate", {catalogue});
    const QByteArray texts = platform::readFile(catalogue).value();
    EXPECT_TRUE(texts.contains("<source>Split According to Markers...</source>"));
    EXPECT_TRUE(texts.contains("<source>alac</source>\n"
                               "        <extracomment>Apple Lossless</extracomment>"));
}

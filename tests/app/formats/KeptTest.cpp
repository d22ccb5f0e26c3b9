/// What stays as it was when a file is opened, changed and saved, whatever its kind.

#include "app/shell/Plugs.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "platform/system/Files.h"
#include "tests/app/document/Editing.h"
#include "tests/app/formats/FormatTest.h"
#include "tests/support/ComesTrue.h"

#include <QCryptographicHash>
#include <QRegularExpression>

namespace {

/// How ffmpeg makes such a file. A row is all that another kind needs.
struct Kind {
    const char *extension;
    QStringList encoding;
};
const Kind Kinds[] = {
    {"wav", {"-c:a", "pcm_s16le"}},
    {"wav", {"-c:a", "pcm_s24le", "-ac", "6"}},
    {"wav", {"-c:a", "pcm_f32le", "-rf64", "always"}},
    {"aiff", {"-c:a", "pcm_s16be", "-write_id3v2", "1"}},
    {"aiff", {"-c:a", "pcm_s24be", "-ac", "1"}},
};

class Kept : public testing::TestWithParam<Kind> {
protected:
    Kept() {
        if (QMSoundFormatManager::sharedInstance().allFormats().empty())
            loadPlugs();
        outputOf("ffmpeg",
                 QStringList{"-v", "error", "-f", "lavfi", "-i", "anoisesrc=d=1:a=0.5:r=48000", "-metadata",
                             "title=Old", "-metadata", "artist=Someone", "-metadata", "genre=Noise"} +
                     GetParam().encoding + QStringList{path});
    }
    ~Kept() override { closeAll(); }

    std::shared_ptr<QMSoundDocument> open() const {
        const auto document = QMSoundDocument::openFile(path);
        EXPECT_TRUE(comesTrue([&] { return document->isReady(); }));
        return document;
    }
    static void save(QMSoundDocument &document) {
        EXPECT_TRUE(perform(document, "saveDocument:"));
        EXPECT_TRUE(comesTrue([&] { return !document.isSaving(); }));
        EXPECT_FALSE(document.isEdited());
    }
    /// As another program sees them.
    std::string otherTags() const {
        return QString::fromStdString(tagsOf(path))
            .remove(QRegularExpression("TAG:title=.*\n"))
            .toStdString();
    }

    const QTemporaryDir folder;
    const QString path = folder.filePath(QString("sound.") + GetParam().extension);
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Files, Kept, testing::ValuesIn(Kinds), [](const auto &info) {
    return (info.param.extension + info.param.encoding.join('_').remove(QRegularExpression("\\W")))
        .toStdString();
});

TEST_P(Kept, TheNameSaysNothing) {
    const auto soundOf = [](const QString &file) -> QByteArray {
        const auto format = QMSoundFormatManager::sharedInstance().formatForFile(file);
        if (!format)
            return {};
        QVariantMap metadata;
        QCryptographicHash sum(QCryptographicHash::Md5);
        const auto tracks =
            format->reader()->readSoundFromFile(file, metadata, *QMTaskController::taskWithName("Open"));
        for (const auto &track : tracks ? *tracks : QMSoundFormat::Tracks())
            sum.addData(floatsOf(*track));
        return sum.result();
    };
    const QByteArray sound = soundOf(path), content = *platform::readFile(path);
    QStringList names = {"sound", "sound.unknown"};
    for (const QString &extension : QMSoundFormatManager::sharedInstance().allReadableExtensions())
        names.push_back("other." + extension);
    for (const QString &name : names) {
        SCOPED_TRACE(name.toStdString());
        ASSERT_TRUE(platform::writeFile(folder.filePath(name), content));
        EXPECT_EQ(soundOf(folder.filePath(name)), sound);
    }
}

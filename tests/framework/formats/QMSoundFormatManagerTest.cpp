/*
 * Fills a QMSoundFormatManager with formats that consist of a name, extensions and properties, and
 * checks which one it picks. To open a file, the manager can go by its extension, its content or
 * its file type, and the tests pit these against each other. The order in which formats are added
 * matters, as it settles ties. Further tests cover the order of the lists and the format preferred
 * for saving.
 */
#include "framework/formats/QMSoundFormatManager.h"

#include "framework/formats/QMSoundFormat.h"
#include "platform/system/FileTypes.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class Format : public QMSoundFormat {
public:
    Format(const QString &name, const QStringList &extensions, const Properties &properties = {}) :
        _name(name), _extensions(extensions), _properties(properties) {}
    QString formatName() const override { return _name; }
    QString localizedFormatName() const override { return _name.toLower(); }
    // Needs at least one extension, as the first of an empty list does not exist.
    QString defaultExtension() const override { return _extensions.first(); }
    QStringList validExtensions() const override { return _extensions; }
    // Every format here claims this type, so a type alone leaves the choice to the order of
    // adding.
    std::vector<uint32_t> fileTypes() const override { return {platform::fourChars("AIFF")}; }
    Properties properties() const override { return _properties; }

private:
    const QString _name;
    const QStringList _extensions;
    const Properties _properties;
};

class QMSoundFormatManagerTest : public testing::Test {
protected:
    void add(const QString &name, const QStringList &extensions,
             const QMSoundFormat::Properties &properties = {}) {
        manager.addFormat(std::make_shared<Format>(name, extensions, properties));
    }
    // The manager returns null when no format fits. A word for that lets the tests compare plain
    // strings.
    static QString name(const QMSoundFormatManager::Format &format) {
        return format ? format->formatName() : "none";
    }
    /// Returns the name of the format that opens a file with this name and content.
    QString opener(const QString &fileName, const QByteArray &content, uint32_t type = 0) {
        const QString path = folder.filePath(fileName);
        EXPECT_TRUE(platform::writeFile(path, content));
        // With 0, the file gets no type and only its name and content can decide.
        if (type)
            platform::setFileType(path, {type, 0});
        return name(manager.formatForFile(path));
    }

    QMSoundFormatManager manager;
    QTemporaryDir folder;
};

} // namespace

TEST_F(QMSoundFormatManagerTest, FindsWhoOpensAFile) {
    // Comes first and has the right extension, but must be passed over since it cannot read.
    add("Blind", {"wav"}, {.canRead = false});
    add("First", {"wav", "aif"});
    add("Second", {"aif", "flac"});
    add("Third", {"flac"});
    EXPECT_EQ(opener("A.WAV", ""), "First") << "the first that can read it";
    EXPECT_EQ(opener("a.aif", "fLaC"), "First") << "names count more than content";
    EXPECT_EQ(opener("a.xyz", "fLaC\1\2"), "Third") << "of two that know the content, the last";
    // Half of the four letters is not enough to know the content, and the name has no extension to
    // help.
    EXPECT_EQ(opener("a", "fL"), "none");
    EXPECT_EQ(name(manager.formatForFile(folder.filePath("missing"))), "none");
    // First, Second and Third all claim the type. Here the first wins, unlike with content.
    EXPECT_EQ(opener("typed", "", platform::fourChars("AIFF")), "First");
}

TEST_F(QMSoundFormatManagerTest, ListsTheNativeFormatFirstAndTheOthersByName) {
    add("wave", {"wav"});
    add("Read", {"rd"}, {.canWrite = false});
    add("AIFF", {"aif"});
    // Added last on purpose: its place at the head of both lists cannot come from the order of
    // adding.
    add("Velmora", {"velm"});
    QStringList names;
    for (const auto &format : manager.allWritableFormats())
        names += format->formatName();
    // "Read" is missing here because it cannot write, but its "rd" must appear among the readable
    // extensions below.
    EXPECT_EQ(names, (QStringList{"Velmora", "AIFF", "wave"}));
    EXPECT_EQ(manager.allReadableExtensions(), (QStringList{"velm", "aif", "rd", "wav"}));
}

TEST_F(QMSoundFormatManagerTest, PrefersTheFormatThatTheUserSavedInLast) {
    add("AIFF", {"aif"});
    add("Read", {"rd"}, {.canWrite = false});
    auto &defaults = platform::UserDefaults::standard();
    // Holds only while no other test has left a default format behind, hence the reset at the end.
    EXPECT_EQ(name(manager.defaultFormat()), "none");
    defaults.setValue("QMDefaultFormat", "AIFF");
    EXPECT_EQ(name(manager.defaultFormat()), "AIFF");
    defaults.setValue("QMDefaultFormat", "Read");
    EXPECT_EQ(name(manager.defaultFormat()), "none") << "nobody can save in it";
    defaults.setValue("QMDefaultFormat", {});
}

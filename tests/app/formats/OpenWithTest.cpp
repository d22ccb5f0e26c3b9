/*
 * Checks that the desktop entry lists the MIME type of each readable format whose type is audio or
 * video.
 */
#include "app/shell/Plugs.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"

#include <QFile>
#include <QMimeDatabase>
#include <gtest/gtest.h>

static QStringList typesInDesktopEntry() {
    QFile file(DESKTOP_ENTRY);
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    // The 9 is the length of "MimeType=". A semicolon at the end of the line adds an empty type,
    // which does no harm to contains().
    for (const QByteArray &line : file.readAll().split('\n'))
        if (line.startsWith("MimeType="))
            return QString(line.sliced(9)).split(';');
    return {};
}

/// File managers read this desktop entry to find programs for a file.
TEST(OpenWith, OffersTheEditorForEachKindOfFileThatItOpens) {
    // Another test in the same process may have loaded the formats already.
    if (QMSoundFormatManager::sharedInstance().allFormats().empty())
        loadPlugs();
    const QStringList offered = typesInDesktopEntry();
    for (const auto &format : QMSoundFormatManager::sharedInstance().allFormats()) {
        const QString extension = format->defaultExtension();
        // Goes by the extension alone, so no such file has to exist.
        const QMimeType type =
            QMimeDatabase().mimeTypeForFile("a." + extension, QMimeDatabase::MatchExtension);
        const bool isSound = type.name().startsWith("audio/") || type.name().startsWith("video/");
        if (format->properties().canRead && isSound)
            EXPECT_TRUE(offered.contains(type.name()))
                << extension.toStdString() << " " << type.name().toStdString();
    }
}

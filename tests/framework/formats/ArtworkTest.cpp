#include "framework/formats/Artwork.h"

#include "framework/formats/ArchivedImage.h"
#include "tests/support/Judge.h"

#include <QBuffer>
#include <QPainter>
#include <QSvgRenderer>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

QImage picture() {
    QImage image(9, 7, QImage::Format_RGB32);
    image.fill(Qt::darkCyan);
    return image;
}

/// An image in an archive as another program may have written it.
struct ArchivedFile : platform::Archivable {
    explicit ArchivedFile(const QByteArray &bytes) : file(bytes) {}
    QStringList archivedClasses() const override { return {"NSBitmapImageRep", "NSImageRep", "NSObject"}; }
    void encode(platform::ArchiveEncoder &encoder) const override {
        encoder.setObject("NSTIFFRepresentation", file);
    }
    const QByteArray file;
};

QImage fromArchive(const QByteArray &file) {
    const auto archive =
        platform::writeArchive(platform::archivedValue(std::make_shared<ArchivedFile>(file)));
    return platform::readArchive(*archive, imageDecoders())->value<QImage>();
}

} // namespace

TEST(Artwork, IsABitmapOfAnyUsualKind) {
    for (const char *kind : {"png", "jpeg", "bmp", "tiff", "webp"}) {
        QBuffer file;
        ASSERT_TRUE(picture().save(&file, kind)) << kind;
        EXPECT_EQ(artworkFromFile(file.data()).size(), picture().size()) << kind;
        EXPECT_EQ(fromArchive(file.data()).size(), picture().size()) << kind;
    }
    const QByteArray gif = outputOf(
        "ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "color=s=10x8", "-frames:v", "1", "-f", "gif", "-"});
    EXPECT_EQ(artworkFromFile(gif).size(), QSize(10, 8));
}

/// Otherwise, any picture of the user could get into the next saved file.
TEST(Artwork, IsNoDrawingThatNamesOtherFiles) {
    const QTemporaryDir folder;
    const QString secret = folder.filePath("secret.png");
    ASSERT_TRUE(picture().save(secret));
    const QByteArray drawing =
        "<svg xmlns:xlink=\"http://www.w3.org/1999/xlink\" width=\"9\" height=\"7\"><image xlink:href=\"" +
        secret.toUtf8() + "\" width=\"9\" height=\"7\"/></svg>";
    QImage drawn(9, 7, QImage::Format_RGB32);
    drawn.fill(Qt::white);
    QPainter painter(&drawn);
    QSvgRenderer(drawing).render(&painter); // QImage needs a plug-in for this, which not every machine has
    ASSERT_EQ(drawn.pixelColor(4, 4), Qt::darkCyan) << "it names nothing";
    EXPECT_TRUE(artworkFromFile(drawing).isNull());
    EXPECT_TRUE(artworkFromFile(outputOf("gzip", {"-n"}, drawing)).isNull());
    EXPECT_TRUE(fromArchive(drawing).isNull());
}

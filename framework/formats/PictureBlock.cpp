#include "framework/formats/PictureBlock.h"

#include "framework/base/CIOHandle.h"
#include "framework/formats/Artwork.h"

#include <QBuffer>
#include <QImageReader>

/// The size that remains in a block beside the description.
static constexpr qsizetype MostBytes = (1 << 24) - 1024;

/// Returns the original file of a picture, or a smaller version if it is too large.
static QByteArray fileOf(QImage picture) {
    QByteArray file = fileOfArtwork(picture);
    while (file.size() > MostBytes) {
        QBuffer buffer(&file);
        buffer.open(QIODevice::WriteOnly | QIODevice::Truncate);
        picture.save(&buffer, "JPG", 90);
        picture = picture.scaled(picture.size() / 2, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
    return file;
}

PictureBlock PictureBlock::ofArtwork(const QImage &artwork) {
    PictureBlock block;
    block.file = fileOf(artwork);
    block.mimeType = block.file.startsWith("\x89PNG") ? "image/png" : "image/jpeg";
    block.description = "front cover";
    QBuffer buffer(&block.file);
    const QSize size = QImageReader(&buffer).size();
    block.width = quint32(size.width());
    block.height = quint32(size.height());
    block.depth = quint32(artwork.depth());
    return block;
}

PictureBlock PictureBlock::fromBytes(const QByteArray &bytes) {
    CIOHandle from(bytes);
    const auto readText = [&from] {
        quint32 size;
        from >> size;
        return from.ReadBytes(size);
    };
    PictureBlock block;
    from >> block.type;
    block.mimeType = readText();
    block.description = readText();
    from >> block.width >> block.height >> block.depth >> block.colors;
    block.file = readText();
    return block;
}

QByteArray PictureBlock::bytes() const {
    CIOHandle to;
    const auto write = [&to](const QByteArray &text) {
        to << quint32(text.size());
        to.WriteData(text.constData(), text.size());
    };
    to << type;
    write(mimeType);
    write(description);
    to << width << height << depth << colors;
    write(file);
    return to.GetDatas();
}

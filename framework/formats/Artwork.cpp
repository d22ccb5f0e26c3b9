#include "framework/formats/Artwork.h"

#include "framework/formats/MetadataKeys.h"

#include <QBuffer>
#include <QCache>
#include <QImageReader>
#include <mutex>

namespace {

constexpr int MostBytes = 64 << 20;

std::mutex mutex; // guards the files
QCache<qint64, QByteArray> &files() {
    static QCache<qint64, QByteArray> files(MostBytes);
    return files;
}

void remember(const QImage &artwork, const QByteArray &file) {
    const std::lock_guard lock(mutex);
    files().insert(artwork.cacheKey(), new QByteArray(file), file.size());
}

} // namespace

QByteArrayList artworkKinds() { return {"jpeg", "jpg", "png", "gif", "bmp", "tif", "tiff", "webp"}; }

QImage artworkIn(const QVariantMap &metadata) { return metadata[key::Artwork].value<QImage>(); }

QImage artworkFromFile(const QByteArray &file) {
    QBuffer buffer;
    buffer.setData(file);
    QImageReader reader(&buffer);
    const QByteArray kind = reader.format(); // recognised by the content
    if (!artworkKinds().contains(kind))
        return {};
    const QImage artwork = reader.read();
    if (!artwork.isNull() && (kind == "png" || kind == "jpeg"))
        remember(artwork, file);
    return artwork;
}

QByteArray originalOfArtwork(const QImage &artwork) {
    const std::lock_guard lock(mutex);
    const QByteArray *file = files().object(artwork.cacheKey());
    return file ? *file : QByteArray();
}

QByteArray fileOfArtwork(const QImage &artwork) {
    if (const QByteArray file = originalOfArtwork(artwork); !file.isEmpty())
        return file;
    QBuffer buffer;
    artwork.save(&buffer, "PNG");
    remember(artwork, buffer.data());
    return buffer.data();
}

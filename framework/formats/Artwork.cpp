#include "framework/formats/Artwork.h"

#include <QBuffer>
#include <QCache>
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

QImage artworkFromFile(const QByteArray &file) {
    const QImage artwork = QImage::fromData(file);
    if (!artwork.isNull() && (file.startsWith("\x89PNG") || file.startsWith("\xFF\xD8")))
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

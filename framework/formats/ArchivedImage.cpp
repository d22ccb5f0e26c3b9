#include "framework/formats/ArchivedImage.h"

#include "framework/formats/Artwork.h"

#include <QBuffer>
#include <QImage>
#include <QImageWriter>

using platform::ArchiveDecoder;
using platform::archivedValue;
using platform::ArchiveEncoder;

// An archived image has several representations, each in a pair with a number. A bitmap is stored as a TIFF
// file. In addition, the original file of the picture is stored: it is often only a tenth of the size, and is
// written into exported sounds.
static constexpr auto Original = "QMOriginalFile";

namespace {

class Bitmap : public platform::Archivable {
public:
    explicit Bitmap(const QImage &image) : _image(image) {}
    QStringList archivedClasses() const override { return {"NSBitmapImageRep", "NSImageRep", "NSObject"}; }
    void encode(ArchiveEncoder &encoder) const override {
        QBuffer file;
        QImageWriter writer(&file, "tiff");
        writer.setCompression(1);
        writer.write(_image);
        encoder.setObject("NSTIFFRepresentation", file.data());
        encoder.setInteger("NSInternalLayoutDirection", 0);
        if (const QByteArray original = originalOfArtwork(_image); !original.isEmpty())
            encoder.setObject(Original, original);
    }

private:
    const QImage _image;
};

class Image : public platform::Archivable {
public:
    explicit Image(const QImage &image) : _image(image) {}
    QStringList archivedClasses() const override { return {"NSImage", "NSObject"}; }
    void encode(ArchiveEncoder &encoder) const override {
        const QVariantList pair = {0, archivedValue(std::make_shared<Bitmap>(_image))};
        encoder.setInteger("NSImageFlags", 0x20C00000);
        encoder.setObject("NSSize", QStringLiteral("{%1, %2}").arg(_image.width()).arg(_image.height()));
        encoder.setObject("NSReps", QVariantList{QVariant(pair)});
    }

private:
    const QImage _image;
};

QVariant decodeBitmap(const ArchiveDecoder &decoder) {
    if (const QImage original = artworkFromFile(decoder.value(Original).toByteArray()); !original.isNull())
        return original;
    return artworkFromFile(decoder.value("NSTIFFRepresentation").toByteArray());
}

QVariant decodeImage(const ArchiveDecoder &decoder) {
    for (const QVariant &pair : decoder.value("NSReps").toList()) {
        const auto image = pair.toList().value(1).value<QImage>();
        if (!image.isNull())
            return image;
    }
    return {};
}

} // namespace

std::shared_ptr<platform::Archivable> archivedImage(const QVariant &value) {
    if (value.typeId() != QMetaType::QImage)
        return nullptr;
    return std::make_shared<Image>(value.value<QImage>());
}

platform::ArchiveDecoders imageDecoders() {
    return {{"NSImage", decodeImage}, {"NSBitmapImageRep", decodeBitmap}};
}

/// Tags of WMA files, which TagLib reads and writes.

#include "framework/formats/Artwork.h"
#include "framework/formats/MetadataMarkers.h"
#include "platform/system/Files.h"
#include "plugins/ffmpeg/FileTags.h"
#include "plugins/ffmpeg/FilmStill.h"
#include "plugins/ffmpeg/MarkerChapters.h"
#include "plugins/ffmpeg/TagTexts.h"

#include <taglib/asffile.h>
#include <taglib/asfpicture.h>
#include <taglib/tpropertymap.h>

using platform::Result;
using TagLib::PropertyMap;
using TagLib::ASF::Attribute;
using TagLib::ASF::Tag;

namespace {

constexpr char Cover[] = "WM/Picture";
constexpr char Markers[] = "Velmora/Markers", Length[] = "Velmora/Length"; ///< the latter as in AAC files

constexpr struct {
    const char *key, *property;
} Texts[] = {{"QMTitle", "TITLE"},         {"QMArtist", "ARTIST"},
             {"QMAlbum", "ALBUM"},         {"QMAlbumArtist", "ALBUMARTIST"},
             {"QMComment", "COMMENT"},     {"QMComposer", "COMPOSER"},
             {"QMCopyright", "COPYRIGHT"}, {"QMLyrics", "LYRICS"},
             {"QMYear", "DATE"},           {"QMProducer", "PRODUCER"},
             {"QMConductor", "CONDUCTOR"}, {"QMDescription", "SUBTITLE"},
             {"QMPublisher", "LABEL"},     {"QMGenre", "GENRE"},
             {"QMGrouping", "GROUPING"},   {"QMISRC", "ISRC"},
             {"QMTrack", "TRACKNUMBER"},   {"QMBeats", "BPM"}};

QString textOf(const Tag &tag, const char *name) {
    const auto found = tag.attributeListMap().find(name);
    return found == tag.attributeListMap().end() || found->second.isEmpty()
               ? QString()
               : textFrom(found->second.front().toString());
}

QByteArray coverIn(const Tag &tag) {
    const auto found = tag.attributeListMap().find(Cover);
    if (found == tag.attributeListMap().end() || found->second.isEmpty())
        return {};
    return bytesFrom(found->second.front().toPicture().picture());
}

QVariantMap textsIn(const Tag &tag) {
    QVariantMap texts;
    for (const auto &[name, attributes] : tag.attributeListMap())
        if (!attributes.isEmpty() && attributes.front().type() == Attribute::UnicodeType)
            texts[textFrom(name)] = textFrom(attributes.front().toString());
    return texts;
}

/// What holds for one encoded sound alone.
bool isAboutSound(const QString &name) {
    return name == Markers || name == Length || name == "WM/EncodingSettings" ||
           name.startsWith("REPLAYGAIN_", Qt::CaseInsensitive);
}

void put(Tag &tag, const QString &name, const QString &text) {
    if (text.isEmpty())
        tag.removeItem(textFor(name));
    else
        tag.setAttribute(textFor(name), Attribute(textFor(text)));
}

/// Some programs write a text twice. Only the one that all know can follow its key.
void removeDoubles(Tag &tag) {
    const QStringList doubles = {"title", "author", "copyright", "description", "comment"};
    for (const auto &[name, attributes] : TagLib::ASF::AttributeListMap(tag.attributeListMap()))
        if (doubles.contains(textFrom(name).toLower()))
            tag.removeItem(name);
}

void putTexts(TagLib::ASF::File &file, const QVariantMap &metadata) {
    PropertyMap properties = file.properties();
    for (const auto &[key, property] : Texts)
        if (const QString text = metadata[key].toString(); text != textFrom(properties.value(property))) {
            properties.erase(property);
            if (!text.isEmpty())
                properties.insert(property, textFor(text));
        }
    file.setProperties(properties);
    removeDoubles(*file.tag());
}

void putCover(Tag &tag, const QImage &artwork) {
    const QByteArray file = artwork.isNull() || isFilmStill(artwork) ? QByteArray() : fileOfArtwork(artwork);
    if (file == coverIn(tag))
        return;
    tag.removeItem(Cover);
    if (file.isEmpty())
        return;
    TagLib::ASF::Picture picture;
    picture.setMimeType(file.startsWith("\xFF\xD8") ? "image/jpeg" : "image/png");
    picture.setType(TagLib::ASF::Picture::FrontCover);
    picture.setPicture(bytesFor(file));
    tag.setAttribute(Cover, Attribute(picture));
}

class AsfTags : public FileTags {
public:
    Extent read(const QString &path, const Media &media, double rate, QVariantMap &metadata) const override {
        TagLib::ASF::File file(platform::systemPath(path).constData());
        if (!file.isValid())
            return {};
        const PropertyMap properties = file.properties();
        for (const auto &[key, property] : Texts)
            if (const QString text = textFrom(properties.value(property)); !text.isEmpty())
                metadata[key] = text;
        const Tag &tag = *file.tag();
        if (const QImage cover = artworkFromFile(coverIn(tag)); !cover.isNull())
            metadata["QMArtwork"] = cover;
        if (const QVariantMap texts = textsIn(tag); !texts.isEmpty())
            metadata[Kept] = texts;
        const auto markers = markersFromChapters(media.chapters, rate, textOf(tag, Markers));
        metadata["QMMarkerList"] = platform::archivedValue(std::make_shared<QMMarkerList>(markers));
        Extent extent = extentFromGapless(textOf(tag, Length));
        constexpr int Padding = 1000; // milliseconds of the length that may be none of the sound
        if (!media.hasPicture())      // which may last longer
            extent.least = int64_t((file.audioProperties()->lengthInMilliseconds() - Padding) * rate / 1000) -
                           media.sounds().front().first; // of a part of a broadcast
        return extent;
    }

    Result<> add(const QString &path, const QVariantMap &metadata,
                 std::optional<Extent> extent) const override {
        return change(path, metadata, [&](Tag &tag) {
            const QVariantMap kept = metadata[Kept].toMap();
            for (auto text = kept.begin(); text != kept.end(); ++text)
                if (!extent || !isAboutSound(text.key()))
                    put(tag, text.key(), text.value().toString());
            if (extent)
                put(tag, Length, gaplessText(*extent));
        });
    }

    Result<> copy(const QString &path, const QString &copy, const QVariantMap &metadata,
                  QMProcessing &task) const override {
        if (Result<> copied = copyWhole(path, copy, task); !copied)
            return copied;
        return change(copy, metadata, [](Tag &) {});
    }

private:
    static Result<> change(const QString &path, const QVariantMap &metadata,
                           const std::function<void(Tag &)> &prepare) {
        TagLib::ASF::File file(platform::systemPath(path).constData(), false);
        if (file.isValid()) {
            prepare(*file.tag());
            putTexts(file, metadata);
            putCover(*file.tag(), metadata["QMArtwork"].value<QImage>());
            put(*file.tag(), Markers,
                exactMarkers(markersIn(metadata), metadata["QMOriginalSampleRate"].toDouble()));
            if (Result<> room = makeRoomForTags(path, coverIn(*file.tag()).size()); !room)
                return room;
        }
        if (!file.isValid() || !file.save())
            return cannotWriteTags();
        return {};
    }
};

} // namespace

std::unique_ptr<FileTags> asfTags() { return std::make_unique<AsfTags>(); }

/// The tags of WMA files, which are read and written by TagLib.

#include "framework/base/CFile.h"
#include "framework/formats/Artwork.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/model/QMDataFragment.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "platform/system/Files.h"
#include "plugins/ffmpeg/FileTags.h"
#include "plugins/ffmpeg/FilmStill.h"
#include "plugins/ffmpeg/MarkerChapters.h"
#include "plugins/ffmpeg/QMFFMpegWriter.h"
#include "plugins/ffmpeg/TagTexts.h"

#include <algorithm>
#include <taglib/asffile.h>
#include <taglib/asfpicture.h>
#include <taglib/tpropertymap.h>

using platform::Result;
using TagLib::PropertyMap;
using TagLib::ASF::Attribute;
using TagLib::ASF::AttributeList;
using TagLib::ASF::Tag;

namespace {

constexpr char Cover[] = "WM/Picture";
constexpr char Url[] = "WM/AudioSourceURL"; ///< the address of a podcast, for which TagLib has no name
/// Length has the same form as in AAC files.
constexpr char MarkerText[] = "Velmora/Markers", Length[] = "Velmora/Length";

constexpr struct {
    const char *key, *property;
} Texts[] = {{key::Title, "TITLE"},         {key::Artist, "ARTIST"},
             {key::Album, "ALBUM"},         {key::AlbumArtist, "ALBUMARTIST"},
             {key::Comment, "COMMENT"},     {key::Composer, "COMPOSER"},
             {key::Copyright, "COPYRIGHT"}, {key::Lyrics, "LYRICS"},
             {key::Year, "DATE"},           {key::Producer, "PRODUCER"},
             {key::Conductor, "CONDUCTOR"}, {key::Description, "SUBTITLE"},
             {key::Publisher, "LABEL"},     {key::Genre, "GENRE"},
             {key::Grouping, "WORK"},       {key::Isrc, "ISRC"},
             {key::Track, "TRACKNUMBER"},   {key::Beats, "BPM"}};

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

// Convert attributes for the metadata, which contains lists of their types and values under their names.

QVariant valueOf(const Attribute &attribute) {
    switch (attribute.type()) {
    case Attribute::UnicodeType:
        return textFrom(attribute.toString());
    case Attribute::BytesType:
    case Attribute::GuidType:
        return bytesFrom(attribute.toByteVector());
    case Attribute::BoolType:
        return attribute.toBool();
    case Attribute::WordType:
        return attribute.toUShort();
    case Attribute::DWordType:
        return attribute.toUInt();
    case Attribute::QWordType:
        return qulonglong(attribute.toULongLong());
    }
    return {};
}

Attribute attributeWith(int type, const QVariant &value) {
    switch (type) {
    case Attribute::BytesType:
    case Attribute::GuidType:
        return Attribute(bytesFor(value.toByteArray()));
    case Attribute::BoolType:
        return Attribute(value.toBool());
    case Attribute::WordType:
        return Attribute(value.value<unsigned short>());
    case Attribute::DWordType:
        return Attribute(value.toUInt());
    case Attribute::QWordType:
        return Attribute(value.toULongLong());
    }
    return Attribute(textFor(value.toString()));
}

QVariantMap attributesIn(const Tag &tag) {
    QVariantMap all;
    for (const auto &[name, attributes] : tag.attributeListMap()) {
        QVariantList list;
        for (const Attribute &attribute : attributes)
            list += QVariant(QVariantList{int(attribute.type()), valueOf(attribute)});
        if (name == Cover) // the first picture is in the metadata
            list.removeFirst();
        if (!list.isEmpty())
            all[textFrom(name)] = list;
    }
    return all;
}

AttributeList attributesFrom(const QVariant &kept) {
    AttributeList attributes;
    for (const QVariant &attribute : kept.toList())
        attributes.append(attributeWith(attribute.toList().value(0).toInt(), attribute.toList().value(1)));
    return attributes;
}

/// Returns whether an attribute is only valid for one encoding of the sound.
bool isAboutSound(const QString &name) {
    const QStringList names = {MarkerText,        Length,     "WM/EncodingSettings",
                               "WM/EncodingTime", "IsVBR",    "DeviceConformanceTemplate",
                               "AverageLevel",    "PeakValue"};
    return names.contains(name) || name.startsWith("REPLAYGAIN_", Qt::CaseInsensitive);
}

/// Adds texts without a metadata key, for files of other kinds. These recognise many of them by TagLib's
/// names.
void readOwnTexts(const Tag &tag, const PropertyMap &properties, QVariantMap &metadata) {
    // ffmpeg also writes texts under names of its own.
    const auto hasKey = [](const TagLib::String &name) {
        return name == Url || name.upper() == "AUTHOR" || isProbedTag(textFrom(name)) ||
               std::ranges::any_of(Texts, [&](const auto &text) { return name == text.property; });
    };
    const auto put = [&](const TagLib::String &name, const TagLib::StringList &values) {
        QStringList texts;
        for (const TagLib::String &value : values)
            texts += textFrom(value);
        const QString called = textFrom(name);
        if (!hasKey(name) && !isAboutSound(called) && !called.startsWith("ENCOD") &&
            !called.startsWith("WMFSDK"))
            setOwnText(metadata, called, texts);
    };
    for (const auto &[name, values] : properties)
        put(name, values);
    for (const TagLib::String &name : properties.unsupportedData())
        if (const QString text = textOf(tag, name.toCString()); !text.isEmpty())
            put(name, textFor(text));
}

/// Removes texts without a key that the metadata no longer has.
void removeOldTexts(Tag &tag, const QVariantMap &metadata) {
    PropertyMap properties = tag.properties();
    QVariantMap there;
    readOwnTexts(tag, properties, there);
    const QStringList wanted = ownTexts(metadata).keys();
    for (const QString &name : ownTexts(there).keys())
        if (!wanted.contains(name)) {
            properties.erase(textFor(name));
            tag.removeItem(textFor(name));
        }
    tag.setProperties(properties);
}

void put(Tag &tag, const QString &name, const QString &text) {
    if (text.isEmpty())
        tag.removeItem(textFor(name));
    else
        tag.setAttribute(textFor(name), Attribute(textFor(text)));
}

/// Some programs write a text twice. Only the common one can be updated from its key, so the other one is
/// removed.
void removeDoubles(Tag &tag) {
    const QStringList doubles = {"title", "author", "copyright", "description", "comment"};
    for (const auto &[name, attributes] : TagLib::ASF::AttributeListMap(tag.attributeListMap()))
        if (doubles.contains(textFrom(name).toLower()))
            tag.removeItem(name);
}

/// Restores attributes of the original file that are still valid. Pictures are restored with the cover.
template <class Holds> void putBack(Tag &tag, const QVariantMap &kept, const Holds &holds) {
    for (const auto &[name, attributes] : kept.asKeyValueRange())
        if (name != Cover && holds(name))
            tag.setAttribute(textFor(name), attributesFrom(attributes));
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
    if (const QString url = metadata[key::PodcastUrl].toString(); url != textOf(*file.tag(), Url))
        put(*file.tag(), Url, url);
    removeDoubles(*file.tag());
}

/// The other pictures follow the cover.
void putCover(Tag &tag, const QImage &artwork, AttributeList others) {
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
    others.prepend(Attribute(picture));
    tag.setAttribute(Cover, others);
}

AttributeList otherPictures(const Tag &tag) {
    const auto found = tag.attributeListMap().find(Cover);
    AttributeList pictures;
    if (found != tag.attributeListMap().end() && !found->second.isEmpty())
        pictures.append(found->second).erase(pictures.begin());
    return pictures;
}

/// TagLib doesn't notice a full disk. This checks in advance that there is space for tags of that size, and
/// for moving the rest of the file.
Result<> makeRoomForTags(const QString &path, int64_t bytes) {
    CFile file(CFileRec(path), CFile::ReadWrite);
    file.SetMarker(file.GetStreamLength());
    file.ExpectData(bytes + (1 << 16));
    return resultOf(file);
}

/// Copies a whole file, so that its tags can be changed in the copy.
Result<> copyWhole(const QString &path, const QString &copy, QMProcessing &task) {
    CFile from(CFileRec(path), CFile::ReadOnly), to(CFileRec(copy), CFile::ReadWrite);
    if (!from.IsValid())
        return resultOf(from);
    if (Result<> copied =
            copyBytes(from, from.GetStreamLength(), to, [&](double done) { return task.progressTask(done); });
        !copied)
        return copied;
    to.CloseFile();
    return resultOf(to);
}

/// Makes ffmpeg write a file with the same sound and other chapters.
Result<> copyWithChapters(const QString &path, const QString &copy, const QVariantMap &metadata,
                          QMProcessing &task) try {
    const Result<Media> media = Media::read(path, task);
    if (!media)
        return media.error();
    const double rate = std::max(metadata[key::MarkerRate].toDouble(), 1.0);
    const auto chapters = chaptersFor(metadata, rate, std::llround(media->seconds * rate));
    QStringList arguments = openingOnly(path);
    if (chapters)
        arguments += openingChapters(chapters->GetFileRec().GetFullName());
    for (const Media::Stream &stream : media->streams)
        if (!stream.isCover)
            arguments += {"-map", QString("0:%1").arg(stream.index)};
    arguments += {"-map_chapters", chapters ? "1" : "-1", "-c", "copy", "-f", "asf"};
    return runFFMpeg(
        arguments + factArguments(media->facts()) + QStringList(QFileInfo(copy).absoluteFilePath()), task);
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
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
        if (const QString url = textOf(tag, Url); !url.isEmpty())
            metadata[key::PodcastUrl] = url;
        readOwnTexts(tag, properties, metadata);
        if (const QImage cover = artworkFromFile(coverIn(tag)); !cover.isNull())
            metadata[key::Artwork] = cover;
        if (const QVariantMap kept = attributesIn(tag); !kept.isEmpty())
            metadata[Kept] = kept;
        const auto markers = markersFromChapters(media.chapters, rate, textOf(tag, MarkerText));
        setMarkers(metadata, markers);
        Extent extent = extentFromGapless(textOf(tag, Length));
        // The part of the length, in milliseconds, that may not belong to the sound.
        constexpr int64_t Padding = 1000;
        if (!media.hasPicture()) // a picture may last longer
            extent.least =
                int64_t(double(file.audioProperties()->lengthInMilliseconds() - Padding) * rate / 1000) -
                int64_t(double(media.sounds().front().first) * rate /
                        media.sounds().front().rate); // from a part of a broadcast
        return extent;
    }

    Result<> add(const QString &path, const QVariantMap &metadata, const Extent &extent) const override {
        const QVariantMap kept = metadata[Kept].toMap();
        return change(path, metadata, attributesFrom(kept[Cover]), [&](Tag &tag) {
            putBack(tag, kept, [](const QString &name) { return !isAboutSound(name); });
            removeOldTexts(tag, metadata);
            put(tag, Length, gaplessText(extent));
        });
    }

    Result<> copy(const QString &path, const QString &copy, const QVariantMap &metadata,
                  const QVariantMap &old, QMProcessing &task) const override {
        if (markersIn(metadata) == markersIn(old)) {
            if (Result<> copied = copyWhole(path, copy, task); !copied)
                return copied;
            return change(copy, metadata, {}, [](Tag &) {});
        }
        if (Result<> copied = copyWithChapters(path, copy, metadata, task); !copied)
            return copied;
        const QVariantMap kept = old[Kept].toMap();
        return change(copy, metadata, attributesFrom(kept[Cover]),
                      [&](Tag &tag) { putBack(tag, kept, [](const QString &) { return true; }); });
    }

private:
    static Result<> change(const QString &path, const QVariantMap &metadata, const AttributeList &pictures,
                           const std::function<void(Tag &)> &prepare) {
        TagLib::ASF::File file(platform::systemPath(path).constData(), false);
        if (file.isValid()) {
            const AttributeList others = otherPictures(*file.tag());
            prepare(*file.tag());
            putTexts(file, metadata);
            putCover(*file.tag(), artworkIn(metadata), others.isEmpty() ? pictures : others);
            put(*file.tag(), MarkerText,
                exactMarkers(markersIn(metadata), metadata[key::MarkerRate].toDouble()));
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

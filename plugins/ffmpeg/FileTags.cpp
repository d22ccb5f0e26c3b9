#include "plugins/ffmpeg/FileTags.h"

#include "framework/formats/MetadataKeys.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <algorithm>

std::unique_ptr<FileTags> FileTags::of(const MediaKind &kind) {
    switch (kind.tags) {
    case MediaKind::Tags::Mp4:
        return mp4Tags(kind.holdsFilms);
    case MediaKind::Tags::Asf:
        return asfTags();
    case MediaKind::Tags::Adts:
        return adtsTags();
    case MediaKind::Tags::Caf:
        return cafTags();
    case MediaKind::Tags::None:
        break;
    }
    return nullptr;
}

// The text contains numbers of 16 digits: 0, the frames before the sound, those behind it, and those of the
// sound itself.

Extent extentFromGapless(const QString &text) {
    const QStringList numbers = text.split(' ', Qt::SkipEmptyParts);
    if (numbers.size() < 4)
        return {};
    const int64_t first = numbers[1].toLongLong(nullptr, 16), frames = numbers[3].toLongLong(nullptr, 16);
    return frames > 0 ? Extent{first, frames} : Extent();
}

QString gaplessText(Extent extent) {
    return QString(" 00000000 %1 00000000 %2")
        .arg(extent.first, 8, 16, QChar('0'))
        .arg(extent.frames, 16, 16, QChar('0'))
        .toUpper();
}

platform::Error cannotWriteTags() {
    return platform::errorWithText(
        QCoreApplication::translate("FileTags", "The tags of this file cannot be written."));
}

/// The names of ffmpeg for keys of the metadata.
constexpr struct {
    const char *key, *name;
} Names[] = {{key::Title, "title"},
             {key::Artist, "artist"},
             {key::Album, "album"},
             {key::AlbumArtist, "album_artist"},
             {key::Comment, "comment"},
             {key::Composer, "composer"},
             {key::Copyright, "copyright"},
             {key::Description, "description"},
             {key::Genre, "genre"},
             {key::Grouping, "grouping"},
             {key::Lyrics, "lyrics"},
             {key::Producer, "producer"},
             {key::Publisher, "publisher"},
             {key::Track, "track"},
             {key::Year, "date"}};

bool isProbedTag(const QString &name) {
    return std::ranges::any_of(
        Names, [&](const auto &tag) { return name.compare(tag.name, Qt::CaseInsensitive) == 0; });
}

void addProbedTags(const Media &media, QVariantMap &metadata) {
    for (const auto &[key, name] : Names)
        if (const QString text = media.tags[name].toString(); !text.isEmpty() && !metadata.contains(key))
            metadata[key] = text;
}

#include "plugins/shared/VorbisComments.h"

#include "framework/base/CIOHandle.h"
#include "framework/base/CString.h"
#include "framework/formats/Artwork.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/PictureBlock.h"
#include "framework/formats/SameSound.h"
#include "plugins/shared/Chapters.h"
#include "plugins/shared/CueText.h"

#include <QSet>
#include <algorithm>

namespace {

struct Key {
    const char *name;
    const char *key;
    bool hasEntries = false; ///< several people, for example, have a comment each
};
/// The keys of the metadata, in the order in which they are written.
constexpr Key Keys[] = {
    {"TITLE", key::Title},
    {"ALBUM", key::Album},
    {"ARTIST", key::Artist, true},
    {"DATE", key::Year},
    {"TRACK", "QMTrackInfo"},
    {"TRACKNUMBER", key::Track},
    {"COMMENT", key::Comment},
    {"GENRE", key::Genre, true},
    {"ALBUMARTIST", key::AlbumArtist, true},
    {"COMMERCIAL", "QMCommercial"},
    {"COMPOSER", key::Composer, true},
    {"DESCRIPTION", key::Description},
    {"CONDUCTOR", key::Conductor, true},
    {"COPYRIGHT", key::Copyright},
    {"PUBLISHER", key::Publisher, true},
    {"PRODUCER", key::Producer, true},
    {"ISRC", key::Isrc, true},
    {"URL", key::PodcastUrl},
    {"LYRICS", key::Lyrics},
    {"BPM", key::Beats},
    {"GROUPING", key::Grouping},
};
const QString Separator = "; ", CueSheet = "CUESHEET";
const QString Picture = QString(PictureBlock::CommentName).chopped(1);
/// The key of the metadata for the block with the cover, which includes its description.
constexpr char CoverBlock[] = "QMVorbisCover";

/// The beginnings of comments that are only valid for one encoding of a sound. They are kept as long as the
/// encoding is.
constexpr const char *OfEncoding[] = {"CREATOR", "ENCODER", "ITUNSMPB", "WAVEFORMATEXTENSIBLE_CHANNEL_MASK"};

struct Comment {
    QString name;
    QString value;

    bool isCalled(const QString &other) const { return name.compare(other, Qt::CaseInsensitive) == 0; }
    bool isOfEncoding() const {
        return std::ranges::any_of(OfEncoding, [this](const char *beginning) {
            return name.startsWith(QLatin1String(beginning), Qt::CaseInsensitive);
        });
    }
    /// Returns the same name for all comments that change together.
    QString group() const {
        if (isChapter(name))
            return "CHAPTER";
        if (isCalled("YEAR"))
            return "DATE";
        return isCalled("DESCRIPTION") ? "COMMENT" : name.toUpper();
    }
    QByteArray line() const { return name.toLatin1() + '=' + value.toUtf8(); }
};

Comment commentFrom(const QByteArray &line) {
    const qsizetype end = std::max<qsizetype>(line.indexOf('='), 0);
    return {QString::fromLatin1(line.left(end)), CString(line.mid(end + 1)).GetString()};
}

class Reader {
public:
    explicit Reader(const VorbisComments &lines) {
        for (const QByteArray &line : lines)
            if (const Comment comment = commentFrom(line);
                !comment.name.isEmpty() && !comment.value.isEmpty() && !comment.isOfEncoding())
                _comments.push_back(comment);
    }

    /// Removes and returns all values with one name.
    QStringList take(const QString &name) {
        QStringList values;
        std::erase_if(_comments, [&](const Comment &comment) {
            if (comment.isCalled(name))
                values += comment.value;
            return comment.isCalled(name);
        });
        return values;
    }

    QMMarkerList::Markers takeMarkers(double rate) {
        ChapterComments chapters;
        std::erase_if(_comments, [&](const Comment &comment) {
            if (isChapter(comment.name))
                chapters.emplace_back(comment.name, comment.value);
            return isChapter(comment.name);
        });
        return markersFromChapters(chapters, rate);
    }

    /// Finds the front cover, or else the first picture.
    void takeArtwork(QVariantMap &metadata) {
        auto found = _comments.end();
        QImage artwork;
        for (auto comment = _comments.begin(); comment != _comments.end(); ++comment) {
            if (!comment->isCalled(Picture))
                continue;
            const auto block = PictureBlock::fromBytes(QByteArray::fromBase64(comment->value.toLatin1()));
            const bool isCover = block.type == PictureBlock::FrontCover;
            if (!isCover && !artwork.isNull())
                continue;
            if (const QImage picture = artworkFromFile(block.file); !picture.isNull()) {
                found = comment;
                artwork = picture;
                if (isCover)
                    break;
            }
        }
        if (found == _comments.end())
            return;
        metadata[key::Artwork] = artwork;
        metadata[CoverBlock] = QByteArray::fromBase64(found->value.toLatin1());
        _comments.erase(found);
    }

    /// Stores the remaining comments. Names that differ only in small and capital letters are the same.
    void putRest(QVariantMap &metadata) {
        while (!_comments.empty()) {
            const QString name = _comments.front().name;
            setOwnText(metadata, name, take(name));
        }
    }

private:
    std::vector<Comment> _comments;
};

QByteArray coverBlockFor(const QImage &artwork, const QByteArray &old) {
    const bool isSame = !old.isEmpty() && artworkFromFile(PictureBlock::fromBytes(old).file) == artwork;
    return isSame ? old : PictureBlock::ofArtwork(artwork).bytes();
}

std::vector<Comment> commentsFrom(const QVariantMap &metadata, double rate, CommentName name) {
    std::vector<Comment> comments;
    const auto add = [&](const QString &called, const QString &value) {
        if (!value.isEmpty())
            comments.push_back({called, value});
    };
    const bool isDescription =
        name == CommentName::Description && metadata[key::Description].toString().isEmpty();
    for (const auto &[called, key, hasEntries] : Keys) {
        const QString value = metadata[key].toString();
        const bool swaps = isDescription && key == QLatin1String(key::Comment);
        for (const QString &entry : hasEntries ? value.split(Separator) : QStringList(value))
            add(swaps ? "DESCRIPTION" : called, entry);
    }
    if (name == CommentName::Description && !isDescription && metadata[key::Comment].toString().isEmpty())
        comments.push_back({"COMMENT", ""}); // otherwise the description would be read as the comment
    for (const auto &[called, value] : chaptersFromMarkers(markersIn(metadata), rate))
        add(called, value);
    add(CueSheet, cueTextFor(metadata, rate));
    if (const auto artwork = artworkIn(metadata); !artwork.isNull())
        add(Picture,
            QString::fromLatin1(coverBlockFor(artwork, metadata[CoverBlock].toByteArray()).toBase64()));
    for (const auto &[called, values] : ownTexts(metadata).asKeyValueRange())
        if (!tellsLoudness(called) || metadata[SameSound].toBool())
            for (const QString &value : values)
                add(called, value);
    return comments;
}

/// Returns the comments by group: those that change together.
QMap<QString, VorbisComments> groupsOf(const std::vector<Comment> &comments) {
    QMap<QString, VorbisComments> groups;
    for (const Comment &comment : comments)
        groups[comment.group()].push_back(comment.line());
    return groups;
}

} // namespace

void readVorbisComments(const VorbisComments &comments, double rate, QVariantMap &metadata,
                        CommentName name) {
    Reader reader(comments);
    const auto put = [&](const char *key, const QStringList &values) {
        if (!values.isEmpty())
            metadata[key] = values.join(Separator);
    };
    put(key::Year, reader.take("YEAR")); // the old name of DATE
    put(key::Comment, reader.take("COMMENT"));
    const bool hasComment = std::ranges::any_of(
        comments, [](const QByteArray &line) { return commentFrom(line).isCalled("COMMENT"); });
    if (name == CommentName::Description && !hasComment)
        put(key::Comment, reader.take("DESCRIPTION"));
    for (const Key &key : Keys)
        put(key.key, reader.take(key.name));
    QMMarkerList::Markers markers = reader.takeMarkers(rate);
    if (const QStringList sheets = reader.take(CueSheet);
        !sheets.isEmpty() && !readCueText(sheets.front(), rate, markers, metadata))
        notePart(metadata, FilePart::CueSheet);
    if (!markers.empty())
        setMarkers(metadata, markers);
    reader.takeArtwork(metadata);
    reader.putRest(metadata);
}

VorbisComments vorbisComments(const QVariantMap &metadata, double rate, CommentName name) {
    VorbisComments lines;
    for (const Comment &comment : commentsFrom(metadata, rate, name))
        lines.push_back(comment.line());
    return lines;
}

VorbisComments changedVorbisComments(const VorbisComments &old, QVariantMap metadata, double rate,
                                     CommentName name) {
    QVariantMap before;
    readVorbisComments(old, rate, before, name);
    metadata[CoverBlock] = before[CoverBlock];
    const auto then = groupsOf(commentsFrom(before, rate, name));
    const std::vector<Comment> comments = commentsFrom(metadata, rate, name);
    const auto now = groupsOf(comments);
    QSet<QString> changing;
    for (const QString &group : then.keys() + now.keys())
        if (then.value(group) != now.value(group))
            changing += group;

    const auto stays = [&](const Comment &comment) {
        return comment.isOfEncoding() || tellsLoudness(comment.name) || !changing.contains(comment.group());
    };
    VorbisComments changed;
    for (const QByteArray &line : old)
        if (stays(commentFrom(line)))
            changed.push_back(line);
    for (const Comment &comment : comments)
        if (!stays(comment))
            changed.push_back(comment.line());
    return changed;
}

QByteArray valueBehind(const QByteArray &beginning, const VorbisComments &comments) {
    for (const QByteArray &comment : comments)
        if (comment.left(beginning.size()).compare(beginning, Qt::CaseInsensitive) == 0)
            return comment.mid(beginning.size());
    return {};
}

CommentBlock CommentBlock::fromBytes(const QByteArray &bytes) {
    CIOHandle from(bytes);
    from.SetNumberType(CStream::LittleEndian);
    const auto read = [&from] {
        quint32 size;
        from >> size;
        return from.ReadBytes(size);
    };
    CommentBlock block{read(), {}};
    quint32 count;
    from >> count;
    while (block.comments.size() < count && from.GetMarker() < from.GetStreamLength())
        block.comments.push_back(read());
    return block;
}

QByteArray CommentBlock::bytes() const {
    CIOHandle to;
    to.SetNumberType(CStream::LittleEndian);
    const auto write = [&to](const QByteArray &text) {
        to << quint32(text.size());
        to.WriteData(text.constData(), text.size());
    };
    write(encoder);
    to << quint32(comments.size());
    std::ranges::for_each(comments, write);
    return to.GetDatas();
}

#include "plugins/shared/VorbisComments.h"

#include "framework/base/CString.h"

#include <algorithm>

namespace {

struct Key {
    const char *name;
    const char *key;
};
/// In the order in which they are written.
constexpr Key Keys[] = {
    {"TITLE", "QMTitle"},
    {"ALBUM", "QMAlbum"},
    {"ARTIST", "QMArtist"},
    {"DATE", "QMYear"},
    {"TRACK", "QMTrackInfo"},
    {"TRACKNUMBER", "QMTrack"},
    {"COMMENT", "QMComment"},
    {"GENRE", "QMGenre"},
    {"ALBUMARTIST", "QMAlbumArtist"},
    {"COMMERCIAL", "QMCommercial"},
    {"COMPOSER", "QMComposer"},
    {"DESCRIPTION", "QMDescription"},
    {"CONDUCTOR", "QMConductor"},
    {"COPYRIGHT", "QMCopyright"},
    {"PUBLISHER", "QMPublisher"},
    {"PRODUCER", "QMProducer"},
    {"ISRC", "QMISRC"},
    {"URL", "QMPodcastURL"},
};
const QString OtherKeys = "QMVorbisComment-";

struct Comment {
    QString name;
    QString value;
    bool isCalled(const QString &other) const { return name.compare(other, Qt::CaseInsensitive) == 0; }
};

/// Without those that only hold for the file that they come from.
std::vector<Comment> split(const std::vector<QByteArray> &lines) {
    std::vector<Comment> comments;
    for (const QByteArray &line : lines) {
        const qsizetype end = line.indexOf('=');
        const Comment comment{QString::fromLatin1(line.left(end)), CString(line.mid(end + 1)).GetString()};
        const bool outdated =
            comment.isCalled("CREATOR") || comment.name.startsWith("REPLAYGAIN_", Qt::CaseInsensitive);
        if (end > 0 && !comment.value.isEmpty() && !outdated)
            comments.push_back(comment);
    }
    return comments;
}

} // namespace

void readVorbisComments(const std::vector<QByteArray> &lines, QVariantMap &metadata) {
    std::vector<Comment> comments = split(lines);
    const auto take = [&](const char *name, const char *key) {
        const auto found = std::ranges::find_if(comments, [&](const Comment &c) { return c.isCalled(name); });
        if (found == comments.end())
            return;
        metadata[key] = found->value;
        comments.erase(found);
    };
    take("YEAR", "QMYear"); // which is called DATE today
    for (const auto &[name, key] : Keys)
        take(name, key);
    for (const Comment &comment : comments)
        metadata[OtherKeys + comment.name] = comment.value;
}

std::vector<QByteArray> vorbisComments(const QVariantMap &metadata) {
    std::vector<QByteArray> lines = {"CREATOR=Velmora Pro"};
    const auto add = [&](const QString &name, const QVariant &value) {
        if (const QString text = value.toString(); !text.isEmpty())
            lines.push_back(name.toLatin1() + '=' + text.toUtf8());
    };
    for (const auto &[name, key] : Keys)
        add(name, metadata[key]);
    for (auto entry = metadata.lowerBound(OtherKeys); entry != metadata.end(); ++entry) {
        if (!entry.key().startsWith(OtherKeys))
            break;
        add(entry.key().mid(OtherKeys.size()), entry.value());
    }
    return lines;
}

#pragma once

#include "platform/base/FourChars.h"
#include "platform/system/FileTypes.h"

#include <QVariantMap>
#include <utility>
#include <vector>

inline constexpr platform::FileType OpusFileType = {platform::fourChars("Opus"), platform::fourChars("VLPR")};

/// What Opus files call the metadata that they can hold.
inline constexpr std::pair<const char *, const char *> OpusTags[] = {
    {"QMTitle", "title"},         {"QMArtist", "artist"},
    {"QMAlbum", "album"},         {"QMYear", "date"},
    {"QMGenre", "genre"},         {"QMComment", "description"},
    {"QMTrack", "tracknumber"},   {"QMCopyright", "copyright"},
    {"QMISRC", "ISRC"},           {"QMAlbumArtist", "albumartist"},
    {"QMComposer", "composer"},   {"QMConductor", "conductor"},
    {"QMPublisher", "publisher"}, {"QMProducer", "producer"}};

/// As comments such as "title=Nocturne".
inline std::vector<QByteArray> opusComments(const QVariantMap &metadata) {
    std::vector<QByteArray> comments;
    for (const auto &[key, name] : OpusTags)
        if (const QString text = metadata[key].toString(); !text.isEmpty())
            comments.push_back(QByteArray(name) + '=' + text.toUtf8());
    return comments;
}

#pragma once

#include <utility>

/// What Opus files call the metadata that they can hold.
inline constexpr std::pair<const char *, const char *> OpusTags[] = {
    {"QMTitle", "title"},       {"QMArtist", "artist"},       {"QMAlbum", "album"},
    {"QMYear", "date"},         {"QMGenre", "genre"},         {"QMComment", "description"},
    {"QMTrack", "tracknumber"}, {"QMCopyright", "copyright"}, {"QMISRC", "ISRC"}};

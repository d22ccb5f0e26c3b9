#pragma once

#include "app/document/SoundContents.h"
#include "framework/model/QMMarkerList.h"

#include <QVariantMap>

/// A track of an audio CD. Positions count frames of the sound at the rate of discs.
struct DiscTrack {
    QString name;
    int64_t start, end;
    std::vector<int64_t> indexPoints = {}; ///< sectors from its start
    bool operator==(const DiscTrack &) const = default;

    int64_t sectors() const;
};

/// What the user wants of a disc, by the keys of its window:
///
///     allmarkers, startColor, endColor  which markers part it
///     gaps                              seconds of silence before each track
///     hasmcn, mcn                       the catalogue number of the disc
///     hascdtext, title, performer, composer, marker
///                                       texts that players show; the last one tells what marker names are
struct DiscLayout {
    static constexpr int Rate = 44100;
    static constexpr int SectorFrames = 588; ///< a 75th of a second

    QVariantMap settings;
    std::vector<DiscTrack> tracks;

    /// Of a document with one track, from the beginning of its timeline on.
    static DiscLayout of(const SoundContents &contents, const QVariantMap &settings);
    DiscLayout(const QVariantMap &settings, const QMMarkerList::Markers &markers, double rate,
               int64_t length);

    /// What keeps it from being a disc, for the user. Empty: nothing.
    QString problem() const;
    int64_t sectors() const; ///< with the silence between tracks
    /// Silence before the first track, beyond that with which every disc begins.
    int64_t firstPauseSectors() const;
    /// Where a track begins, counted from the first one.
    int64_t placeOf(size_t track) const;

    /// The table of contents as cdrdao reads it. The sound file has the tracks one behind the other, each
    /// filled up to whole sectors.
    QByteArray contents(const QString &soundFile) const;

private:
    int64_t pauseSectors() const;
    QByteArray texts(const QString &title, const QString &performer) const;
};

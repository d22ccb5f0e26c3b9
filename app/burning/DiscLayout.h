#pragma once

#include "app/document/SoundContents.h"
#include "framework/model/QMMarkerList.h"

#include <QVariantMap>

/// A track of an audio CD. Positions are frames of the sound at a rate of 44100 Hz.
struct DiscTrack {
    QString name;
    int64_t start, end;
    std::vector<int64_t> indexPoints = {}; ///< in sectors from the beginning of the track
    bool operator==(const DiscTrack &) const = default;

    int64_t sectors() const;
};

/// The user's settings for a disc. The keys are those of the dialog:
///
///     allmarkers, startColor, endColor  the markers between tracks
///     gaps                              the seconds of silence before each track
///     hasmcn, mcn                       the catalogue number of the disc
///     hascdtext, title, performer, composer, marker
///                                       texts for players; "marker" tells what the names of markers contain
struct DiscLayout {
    static constexpr int Rate = 44100;
    static constexpr int SectorFrames = 588; ///< 1/75 second

    QVariantMap settings;
    std::vector<DiscTrack> tracks;

    /// Returns the layout for a document with a single track, from the beginning of its timeline on.
    static DiscLayout of(const SoundContents &contents, const QVariantMap &settings);
    DiscLayout(const QVariantMap &settings, const QMMarkerList::Markers &markers, double rate,
               int64_t length);

    /// Returns a text for the user that tells why this can't be a disc, or an empty text if it can.
    QString problem() const;
    int64_t sectors() const; ///< including the silence between tracks
    /// Returns the silence before the first track, in addition to the two seconds with which every disc
    /// begins.
    int64_t firstPauseSectors() const;
    /// Returns the first sector of a track, counted from the beginning of the first track.
    int64_t placeOf(size_t track) const;

    /// Returns the table of contents for cdrdao. The sound file has all tracks without gaps, each padded to
    /// whole sectors.
    QByteArray contents(const QString &soundFile) const;

private:
    int64_t pauseSectors() const;
    QByteArray texts(const QString &title, const QString &performer) const;
};

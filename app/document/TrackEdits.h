#pragma once

#include "framework/effects/QMBatchAction.h"
#include "platform/events/Threads.h"

class QMSound;
class QMVolumeList;

// Edits of whole tracks, for the commands of documents and for files that nobody sees. On a worker, which has
// access to the tracks if they are a document's. Those given stay as they are; the answers are new ones,
// nothing of which can be undone.

/// Leaves the points that envelopes of a track have at the ends of its clips, and no effect.
void clearEnvelopes(const std::vector<std::shared_ptr<QMVolumeList>> &envelopes, const QMTrack &track);

/// Has what an edit answers used on the main thread, unless it failed.
template <class T, class F> platform::Result<> useInMain(const platform::Result<T> &made, const F &use) {
    if (!made)
        return made.error();
    platform::inMain([&] { use(*made); });
    return {};
}

/// Another sample rate and depth, as the settings of the user's question say it.
struct QualityChange {
    explicit QualityChange(const QVariantMap &settings);

    /// How many frames there will be for each one of a track with that rate.
    double growth(double rate) const;

    double rate;
    int depth;         ///< bits
    bool keepsSamples; ///< the sound becomes faster or slower
    bool quantizes;    ///< samples lose what the depth has no room for
    bool dithers;
};
/// Selects the same in a sound that has so many frames for each one of the other.
void selectAsIn(const QMSound &other, QMSound &sound, double growth);
/// A track that has it all is among the answers itself.
platform::Result<QMTracks> withQuality(const QMTracks &tracks, const QualityChange &change,
                                       QMProcessing &task);

/// One channel or two, heard at the front or at the back as before.
platform::Result<std::shared_ptr<QMTrack>> withChannels(const std::shared_ptr<QMTrack> &track, int channels,
                                                        QMProcessing &task);
/// The left and the right channel, each by itself.
platform::Result<QMTracks> splitChannels(const std::shared_ptr<QMTrack> &track, QMProcessing &task);

/// What is heard of all tracks, from the beginning of the timeline on. One channel, if all are heard from the
/// same single place. The peak is the highest level that was cut off at 1, or 0 where samples hold any level.
platform::Result<std::shared_ptr<QMTrack>> mixOfAll(const QMTracks &tracks, QMProcessing &task,
                                                    float *peak = nullptr);
/// What some tracks play, as one that is called as the master, and heard where that was.
platform::Result<std::shared_ptr<QMTrack>> merged(const QMTracks &tracks,
                                                  const std::shared_ptr<QMTrack> &master, QMProcessing &task,
                                                  float *peak = nullptr);
/// What a track plays by itself: its volume in the mix, and whether it is muted, are left out.
platform::Result<std::shared_ptr<QMSound>> playedBy(const std::shared_ptr<QMTrack> &track, bool withEffects,
                                                    QMProcessing &task);
/// Only with two channels it has what the panning does.
bool takesPanning(const QMTrack &track);
/// A track with its envelopes and effects in its samples.
platform::Result<std::shared_ptr<QMTrack>> bounced(const std::shared_ptr<QMTrack> &track, QMProcessing &task);

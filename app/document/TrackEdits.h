#pragma once

#include "framework/effects/QMBatchAction.h"
#include "platform/events/Threads.h"

class QMSound;
class QMVolumeList;

// Edits of whole tracks, for documents and for files that no window shows. They run on a worker, which needs
// access to the tracks if these belong to a document. They return new tracks and leave the given ones as they
// are. Nothing in the new tracks can be undone.

/// Flattens envelopes of a track: only neutral points at the ends of its clips remain.
void clearEnvelopes(const std::vector<std::shared_ptr<QMVolumeList>> &envelopes, const QMTrack &track);

/// Passes the result of an edit to a function on the main thread, or returns the edit's error.
template <class T, class F> platform::Result<> useInMain(const platform::Result<T> &made, const F &use) {
    if (!made)
        return made.error();
    platform::inMain([&] { use(*made); });
    return {};
}

/// A new sample rate and depth, from the settings of QMSoundQualityController.
struct QualityChange {
    explicit QualityChange(const QVariantMap &settings);

    /// Returns how many new frames there are for each frame of a track with this rate.
    double growth(double rate) const;

    double rate;
    int depth;         ///< bits
    bool keepsSamples; ///< samples stay as they are, so that the sound becomes faster or slower
    bool quantizes;    ///< samples are rounded to the depth
    bool dithers;
};
/// Selects the same part as in another sound, of which each frame has become `growth` frames.
void selectAsIn(const QMSound &other, QMSound &sound, double growth);
/// Returns the tracks in the new quality. Tracks that have it already are returned themselves.
platform::Result<QMTracks> withQuality(const QMTracks &tracks, const QualityChange &change,
                                       QMProcessing &task);

/// Converts a track to one channel or to two. It is still heard at the front or at the back.
platform::Result<std::shared_ptr<QMTrack>> withChannels(const std::shared_ptr<QMTrack> &track, int channels,
                                                        QMProcessing &task);
/// Returns the left and the right channel as a track each.
platform::Result<QMTracks> splitChannels(const std::shared_ptr<QMTrack> &track, QMProcessing &task);

/// Mixes all tracks, from the beginning of the timeline on. The mix has one channel if all tracks are heard
/// from the same single place, and two otherwise. `peak` gets the highest level that was cut off at 1, or 0
/// if samples hold any level.
platform::Result<std::shared_ptr<QMTrack>> mixOfAll(const QMTracks &tracks, QMProcessing &task,
                                                    float *peak = nullptr);
/// Mixes some tracks into one, which has the name and the place of the master.
platform::Result<std::shared_ptr<QMTrack>> merged(const QMTracks &tracks,
                                                  const std::shared_ptr<QMTrack> &master, QMProcessing &task,
                                                  float *peak = nullptr);
/// Renders a track as it plays by itself, without its volume in the mix, and even if it is muted.
platform::Result<std::shared_ptr<QMSound>> playedBy(const std::shared_ptr<QMTrack> &track, bool withEffects,
                                                    QMProcessing &task);
/// Returns whether the track's panning becomes part of its samples, which need two channels for that.
bool canApplyPanning(const QMTrack &track);
/// Returns the track with its envelopes and effects applied to its samples.
platform::Result<std::shared_ptr<QMTrack>> bounced(const std::shared_ptr<QMTrack> &track, QMProcessing &task);

#pragma once

#include <memory>

class QMSound;
class QMSoundDocument;
class QMSoundSelection;
class QMTrack;

// Commands of the sound window that work on the current track of its document.

/// Selects the wanted range within a single clip of a track (see QMTrackContent::adjustSelection). In an
/// empty document, selects the beginning.
void selectInClip(const QMSoundDocument &document, QMTrack &track, const QMSoundSelection &wanted,
                  const QMSoundSelection &previous);

/// Asks by how much to shift the track on the timeline.
void askToShiftTrack(QMSoundDocument &document);

/// Goes to the loudest place in the selection or, without a selection, to the next clipped one. Searches in
/// the background, and beeps if there is no such place.
void findMaximumIn(const std::shared_ptr<QMSoundDocument> &document);

/// Extends both ends of the selection to the next place where the wave rises through zero, if there is one
/// nearby, so that cutting or looping there makes no click.
void extendToCrossings(QMSound &sound);

#pragma once

#include <memory>

class QMSound;
class QMSoundDocument;
class QMSoundSelection;
class QMTrack;

// Commands of the sound window that work on the current track of its document.

/// Selects what lies in one clip of a track (QMTrackContent::adjustSelection); the beginning, while the
/// document is empty.
void selectInClip(const QMSoundDocument &document, QMTrack &track, const QMSoundSelection &wanted,
                  const QMSoundSelection &previous);

/// Asks by how much the track should lie later or earlier on the timeline.
void askToShiftTrack(QMSoundDocument &document);

/// Goes to the loudest place of what is selected or, with nothing selected, to the next clipped one. Searches
/// in the background. Beeps when there is none.
void findMaximumIn(const std::shared_ptr<QMSoundDocument> &document);

/// Moves both ends of what is selected outwards, to where the wave rises through zero, if that is near: cut
/// or looped there, it doesn't click.
void extendToCrossings(QMSound &sound);

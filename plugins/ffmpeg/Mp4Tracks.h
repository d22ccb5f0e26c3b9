#pragma once

#include "framework/model/QMMarkerList.h"
#include "plugins/ffmpeg/Mp4Head.h"

#include <QImage>

// Tracks that tell players something about the sound of an MPEG-4 file.

/// Puts chapters in the place of those that the head has. Markers are counted at that rate.
void setChapters(Mp4Head &head, const QMMarkerList::Markers &markers, double rate, double seconds);

/// Puts into a new file what cameras have stored beside a film, such as places, which ffmpeg leaves out. What
/// lies in fragments can't be had.
void addDataTracks(Mp4Head &head, const Mp4Head &film, const QString &path);

/// Whether there is a film to be seen: more than pictures that stand still beside the sound.
bool hasFilm(const Mp4Head &head);

// Players that show no tags show a cover that is a picture track, with one picture for the whole sound.

/// The picture as it lies in the file. Empty: there is none.
QByteArray coverTrackOf(const Mp4Head &head, const QString &path);
/// Puts a picture in its place, or none.
void setCoverTrack(Mp4Head &head, const QImage &cover, double seconds);

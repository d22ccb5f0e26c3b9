#pragma once

#include "framework/model/QMMarkerList.h"
#include "plugins/ffmpeg/Mp4Head.h"

#include <QImage>

// Tracks of an MPEG-4 file that contain information about its sound for players.

/// Replaces the chapters. The positions of markers are at that rate.
void setChapters(Mp4Head &head, const QMMarkerList::Markers &markers, double rate, double seconds);

/// Copies data that cameras have stored with a film, such as places, into a new file, because ffmpeg leaves
/// it out. Data in fragments can't be copied.
void addDataTracks(Mp4Head &head, const Mp4Head &film, const QString &path);

/// Returns whether the file contains a film, and not only still pictures beside the sound.
bool hasFilm(const Mp4Head &head);

// A cover is also stored as a picture track with a single picture, for players that don't show the tag.

/// Returns the picture as it is stored in the file, or an empty array if there is none.
QByteArray coverTrackOf(const Mp4Head &head, const QString &path);
/// Replaces the picture, or removes it if the cover is null.
void setCoverTrack(Mp4Head &head, const QImage &cover, double seconds);

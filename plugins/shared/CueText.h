#pragma once

#include "framework/model/QMMarkerList.h"

#include <QString>
#include <QVariantMap>

// Programs that copy whole discs store the cue sheet as text in a comment. Its tracks become markers, whose
// notes contain all other data of the tracks, so that the text can be written again after the sound has
// changed.

/// Adds the tracks to the markers from the other comments. If there are any, a track only adds its notes to
/// the marker at its position. Data about the whole disc is added to the metadata. Returns false if the text
/// is invalid, or refers to several files.
bool readCueText(const QString &text, double rate, QMMarkerList::Markers &markers, QVariantMap &metadata);

/// Returns the text for the present markers, or an empty text if none of them is such a track.
QString cueTextFor(const QVariantMap &metadata, double rate);

#pragma once

#include "framework/model/QMMarkerList.h"

#include <QString>
#include <QVariantMap>

// Programs that copy whole discs put their cue sheet into a comment, as a text. Its tracks are markers, whose
// notes have what else the text says of each, so that it can be written anew when the sound has changed.

/// Adds the tracks to the markers that the other comments tell. Where these have any, a track only adds its
/// notes to the marker at its place. What isn't said of a track goes into metadata. No: the text can't be
/// understood, or is about several files.
bool readCueText(const QString &text, double rate, QMMarkerList::Markers &markers, QVariantMap &metadata);

/// Returns the text for the markers as they are now. Empty: none of them is such a track.
QString cueTextFor(const QVariantMap &metadata, double rate);

#pragma once

#include <QVariantMap>

// A FLAC file may hold all that was in the WAV or AIFF file from which it was made, so that this can be had
// back. Each chunk is a block of the program "riff", which stands among the others (ApplicationsKey).

/// Puts the chunks of a WAV file where metadata has them, and says when the sound began.
void readArchivedChunks(QVariantMap &metadata, double rate);

/// The blocks of all programs, for a sound that is encoded anew: with the chunks that metadata has, and
/// without what held for the old sound alone.
QVariantList applicationsFor(const QVariantMap &metadata, double rate);

/// The same blocks for a sound that stays: they say what the metadata says, as far as that has changed since
/// the file was read (TextsOfFile in KeptChunks.h).
QVariantList applicationsWithTexts(QVariantList applications, const QVariantMap &metadata);

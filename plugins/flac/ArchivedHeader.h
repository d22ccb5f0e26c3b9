#pragma once

#include <QVariantMap>

// A FLAC file can contain all other data of the WAV or AIFF file from which it was made, so that this file
// can be restored. Each chunk is stored in a block of the program "riff" or "aiff", among those of other
// programs (ApplicationsKey).

/// Copies the chunks of a WAV file to their keys in the metadata, and sets the time at which the sound began.
void readArchivedChunks(QVariantMap &metadata, double rate);

/// Returns the blocks of all programs for a sound that is encoded again: with the chunks from the metadata,
/// and without data that only applied to the old sound.
QVariantList applicationsFor(const QVariantMap &metadata, double rate);

/// Returns the blocks for an unchanged sound, with the texts that have changed in the metadata since the file
/// was read (TextsOfFile in KeptChunks.h).
QVariantList applicationsWithTexts(QVariantList applications, const QVariantMap &metadata);

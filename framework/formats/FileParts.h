#pragma once

#include <QStringList>
#include <QVariantMap>

/// What a file can hold beside its sound, and does not get again when that is encoded anew. Readers note it
/// in the metadata, so that the user is told before the old file goes. Documents store the numbers: new parts
/// come last.
enum class FilePart {
    CueSheet,
    Notes,
    Regions,
    OtherChunks,
    Picture,
    Subtitles,
    Data,
    OtherSounds,
    Loops,
    FineSamples,
    Encoding
};

void notePart(QVariantMap &metadata, FilePart part);
void forgetParts(QVariantMap &metadata);
/// A sentence for each, for the user.
QStringList partsLost(const QVariantMap &metadata);

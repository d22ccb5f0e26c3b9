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
    Encoding,
    TimedLyrics
};

void notePart(QVariantMap &metadata, FilePart part);
/// The same for what a film keeps as long as it has its picture.
void notePartOfFilm(QVariantMap &metadata, FilePart part);
void forgetPart(QVariantMap &metadata, FilePart part);
void forgetParts(QVariantMap &metadata); ///< all but those of a film
bool hasPart(const QVariantMap &metadata, FilePart part);
/// For the user, where it is lost.
QString sentenceFor(FilePart part);
/// A sentence for each of those that were noted.
QStringList partsLost(const QVariantMap &metadata);
/// The same for those of a film, where only its sound stays.
QStringList partsOfFilmLost(const QVariantMap &metadata);

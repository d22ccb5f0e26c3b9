#pragma once

#include <QStringList>
#include <QVariantMap>

/// Parts of a file, other than its sound, that are lost when the file is encoded again. Readers note them in
/// the metadata, so that the user can be warned before the old file is replaced. Documents store the numbers,
/// so add new parts at the end.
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
/// The same for a part that a film keeps as long as it keeps its picture.
void notePartOfFilm(QVariantMap &metadata, FilePart part);
void forgetPart(QVariantMap &metadata, FilePart part);
void forgetParts(QVariantMap &metadata); ///< removes all parts except those of a film
bool hasPart(const QVariantMap &metadata, FilePart part);

/// Notes the film that has the picture for a sound.
void noteFilm(QVariantMap &metadata, const QString &path);
/// Notes that files don't get the picture of the film, because they only have a part of its sound.
void leaveFilm(QVariantMap &metadata);
/// Returns whether the film is where it was noted, and has the same size. Its date doesn't matter, which
/// changes when a copy comes back.
bool isFilmThere(const QVariantMap &metadata);

/// Returns the sentence that tells the user that a part is lost.
QString sentenceFor(FilePart part);
/// Returns a sentence for each part that was noted.
QStringList partsLost(const QVariantMap &metadata);
/// Returns a sentence for each part of a film, for files that keep only its sound.
QStringList partsOfFilmLost(const QVariantMap &metadata);

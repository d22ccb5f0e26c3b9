#pragma once

#include <QStringList>
#include <QVariantMap>
#include <optional>

struct QMMarker;

// Tags beyond the keys that all formats share: texts with names of their own, ratings, notes of recorders.
// The metadata stores them under keys of the format from which they come. Each format lists the keys, or
// beginnings of keys, that it can write (QMSoundFormat::otherTags).

/// The prefix of the key for a text that another program uses, such as "CATALOGNUMBER".
constexpr char OwnTexts[] = "QMVorbisComment-";
/// The name of a text that contains a picture beside the cover in Base64, in the form of a block of a FLAC
/// file.
constexpr char PictureText[] = "METADATA_BLOCK_PICTURE";
/// Returns these texts by their names.
QMap<QString, QStringList> ownTexts(const QVariantMap &metadata);
/// Sets a text, which may have several values. Pictures may be written in small letters, too.
void setOwnText(QVariantMap &metadata, const QString &name, const QStringList &texts);

/// In a format's list of keys: the format keeps the notes and lengths of markers.
constexpr char MarkerNotes[] = "QMMarkerNotes";
/// A marker's note that marks it as a track of a disc. Formats with a cue sheet list it.
constexpr char TrackOfDisc[] = "QMFlacTrack";
/// A marker's note with the address that players show with the chapter. Formats whose ID3 tags contain the
/// chapters list it; these also keep their pictures.
constexpr char LinkOfChapter[] = "QMLink";
/// A marker's note with its lines from a cue sheet that was stored among the texts.
constexpr char LinesOfTrack[] = "QMCueLines";
/// In a format's list of keys: the format keeps the last two notes.
constexpr char ChapterNotes[] = "QMChapterNotes";
/// In a format's list of keys: the format keeps the total numbers of tracks and discs as separate texts.
/// Other formats write them behind the number, as in "3/12".
constexpr char TotalTexts[] = "QMTotalTexts";
/// The blocks of other programs in a FLAC file. Each begins with four letters that identify the program.
constexpr char ApplicationsKey[] = "QMFlacApplications";
/// Removes the texts with the given names, and ID3 frames, whose names have four letters. The names must be
/// in capitals and contain only letters, because programs write them in several ways.
void removeOwnTexts(QVariantMap &metadata, const QStringList &names);

/// Returns the ISRC of the disc's track that a marker stands for, or no value for other markers.
std::optional<QString> recordingOf(const QMMarker &marker);

/// Returns whether a format that lists these keys writes the metadata under a key.
bool keepsTag(const QStringList &keys, const QString &key);

/// Returns the metadata with texts of their own names moved to the keys that a format with this list writes.
QVariantMap withOtherTagsFor(const QStringList &keys, QVariantMap metadata);

/// Returns sentences for the user about the tags that a format with this list of keys doesn't write.
QStringList otherTagsLost(const QVariantMap &metadata, const QStringList &keys);

#pragma once

#include <QStringList>
#include <QVariantMap>
#include <optional>

struct QMMarker;

// What files say beyond the keys that all formats share: texts with names of their own, ratings, notes of
// recorders. Metadata has them under keys of the format that they came with, and a format lists those that it
// writes (QMSoundFormat::otherTags), or how they begin.

/// Before the name of a text that another program uses, such as "CATALOGNUMBER".
constexpr char OwnTexts[] = "QMVorbisComment-";
/// Among them: pictures beside the cover, as FLAC files have them in blocks, in Base64.
constexpr char PictureText[] = "METADATA_BLOCK_PICTURE";
/// By their names.
QMap<QString, QStringList> ownTexts(const QVariantMap &metadata);
void setOwnText(QVariantMap &metadata, const QString &name, const QStringList &texts);

/// Stands for the notes and lengths that markers may have.
constexpr char MarkerNotes[] = "QMMarkerNotes";
/// The note of a marker that was a track of a disc. Formats with a cue sheet list it.
constexpr char TrackOfDisc[] = "QMFlacTrack";
/// The note of a marker that has the address which players offer with its chapter. ID3 tags have it, too.
constexpr char LinkOfChapter[] = "QMLink";
/// The note of one that has the lines of a cue sheet which lay among the texts.
constexpr char LinesOfTrack[] = "QMCueLines";
/// Stands for these two notes.
constexpr char ChapterNotes[] = "QMChapterNotes";
/// Stands for texts that say how many tracks and discs there are. Other formats have it behind the number, as
/// in "3/12".
constexpr char TotalTexts[] = "QMTotalTexts";
/// What other programs keep in blocks of a FLAC file: each begins with four letters, by which its program is
/// known.
constexpr char ApplicationsKey[] = "QMFlacApplications";
/// Takes away those with the given names, and ID3 frames, which have four letters. All are in capitals and
/// leave out what is no letter, as programs write them in several ways.
void removeOwnTexts(QVariantMap &metadata, const QStringList &names);

/// Returns the ISRC that a disc has for its track with that marker; nothing for other markers.
std::optional<QString> recordingOf(const QMMarker &marker);

/// Returns whether a format with these keys writes what metadata has under that one.
bool keepsTag(const QStringList &keys, const QString &key);

/// Returns metadata in which texts with names of their own are where a format with these keys writes them.
QVariantMap withOtherTagsFor(const QStringList &keys, QVariantMap metadata);

/// Returns what a format with these keys leaves out, as sentences for the user.
QStringList otherTagsLost(const QVariantMap &metadata, const QStringList &keys);

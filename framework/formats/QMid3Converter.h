#pragma once

#include "platform/base/FourChars.h"

#include <QByteArray>
#include <QStringList>
#include <QVariantMap>
#include <functional>
#include <optional>
#include <vector>

struct Cid3Header;
struct Cid3Tag;
struct QMMarker;

/// Converts metadata to the bytes of an ID3 tag, and back.
///
/// Information of a tag beyond the keys of the metadata is stored frame by frame under UnknownTags: entries
/// of other programs, the language of a text, the kind of a picture. A frame is written unchanged unless the
/// value of its key has changed since.
///
/// Several artists, composers or genres are one text in the metadata, joined by "; ".
class QMid3Converter {
public:
    static constexpr char UnknownTags[] = "QMUnknownID3Tags";
    /// Returns frames in the form in which the metadata stores them under UnknownTags.
    static QVariantList listOf(const std::vector<Cid3Tag> &frames);

    /// The version of the last tag that was read, and of the tags that are written: 2, 3 or 4, and at first
    /// 3.
    int version() const { return _version; }
    void setVersion(int version);
    /// Sets the duration of the sound in seconds, if it is known: the end of the last chapter.
    void setLength(double seconds) { _length = seconds; }
    /// Set this if the sound is encoded anew: information about the old encoding, such as its loudness, is
    /// then left out.
    void setNewSound(bool isNew) { _isNewSound = isNew; }
    /// Set this to false if the file stores markers elsewhere. The tag then contains only chapters, for
    /// players.
    void setKeepsMarkers(bool keeps) { _keepsMarkers = keeps; }

    QByteArray dataFromTags(const QVariantMap &metadata) const;
    QVariantMap tagsFromData(const QByteArray &bytes);
    /// Adds the information of a tag to the metadata. The positions of its markers are in frames at the rate
    /// key::MarkerRate.
    static void extractMetadata(QVariantMap &metadata, Cid3Header tag);
    /// Replaces the markers of a tag by those that the file stores elsewhere, and keeps the links of
    /// chapters.
    static void replaceMarkers(QVariantMap &metadata, std::vector<QMMarker> markers);
    /// Converts the positions of a tag's markers to frames at the rate of a file.
    static void moveMarkers(QVariantMap &metadata, double rate);

    /// Returns the version of the tag from which the metadata comes, if it has to be kept, or else 3.
    static int versionOf(const QVariantMap &metadata);
    /// For a file that gets other metadata but keeps its sound: returns the metadata with the frames of this
    /// file for which there is no key, in place of those of another file.
    static QVariantMap withUnknownTags(QVariantMap metadata, const QVariantMap &ofFile);

    /// Removes the frames without a metadata key for which the function returns true.
    static void removeFrames(QVariantMap &metadata, const std::function<bool(const Cid3Tag &)> &isRemoved);
    /// Returns whether there is a frame of that name, among those without a metadata key. TimedLyrics are
    /// lyrics that players show line by line.
    static constexpr quint32 TimedLyrics = platform::fourChars("SYLT");
    static bool hasFrame(const QVariantMap &metadata, quint32 id);
    /// Returns whether any chapter has a picture, which only these tags can store.
    static bool hasChapterPictures(const QVariantMap &metadata);
    /// Returns whether there is anything to write besides markers without links.
    static bool hasTags(const QVariantMap &metadata);
    /// Returns the keys whose values are texts.
    static QStringList textKeys();

    /// Convert between names of genres and their numbers, which files may contain instead. Return an empty
    /// text or no value if the genre is unknown.
    static QString genreWithNumber(int number);
    static std::optional<int> numberOfGenre(const QString &genre);

private:
    int _version = 3;
    double _length = 0;
    bool _isNewSound = false;
    bool _keepsMarkers = true;
};

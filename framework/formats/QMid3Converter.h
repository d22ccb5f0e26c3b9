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

/// Turns metadata into the bytes of an ID3 tag, and back.
///
/// What a tag says beyond the keys of metadata is kept under UnknownTags, frame by frame: entries of other
/// programs, the language of a text, the kind of a picture. A frame is written as it was unless its key has
/// another value since.
///
/// Several artists, composers or genres are one text in metadata, joined by "; ".
class QMid3Converter {
public:
    static constexpr char UnknownTags[] = "QMUnknownID3Tags";
    /// Frames as metadata has them there.
    static QVariantList listOf(const std::vector<Cid3Tag> &frames);

    /// 2, 3 or 4: that of the last tag read, and the one that is written. 3 at first.
    int version() const { return _version; }
    void setVersion(int version);
    /// Of the sound, in seconds, if it is known: there the last chapter ends.
    void setLength(double seconds) { _length = seconds; }
    /// The sound is encoded anew: what only held for the old one is left out, such as its loudness.
    void setNewSound(bool isNew) { _isNewSound = isNew; }
    /// No: the file has another place for markers, so that the tag only holds chapters, which players show.
    void setKeepsMarkers(bool keeps) { _keepsMarkers = keeps; }

    QByteArray dataFromTags(const QVariantMap &metadata) const;
    QVariantMap tagsFromData(const QByteArray &bytes);
    /// Adds what a tag says to metadata. Its markers count frames at the rate "QMOriginalSampleRate".
    static void extractMetadata(QVariantMap &metadata, Cid3Header tag);
    /// Has the markers of a tag count the frames of a file at its rate.
    static void moveMarkers(QVariantMap &metadata, double rate);

    /// That of the tag which metadata comes from, as far as it matters; else 3.
    static int versionOf(const QVariantMap &metadata);
    /// For a file that gets other metadata but keeps its sound: what the keys don't say stays as it is there,
    /// whatever the metadata knows of another file.
    static QVariantMap withUnknownTags(QVariantMap metadata, const QVariantMap &ofFile);

    /// Takes away frames that no key stands for, where the function says so.
    static void removeFrames(QVariantMap &metadata, const std::function<bool(const Cid3Tag &)> &isRemoved);
    /// Whether there is a frame of that name, for which no key stands. Lyrics that are shown line by line:
    static constexpr quint32 TimedLyrics = platform::fourChars("SYLT");
    static bool hasFrame(const QVariantMap &metadata, quint32 id);
    /// Whether players show pictures with the chapters, which only these tags can hold.
    static bool hasChapterPictures(const QVariantMap &metadata);
    /// Whether there is anything to write but markers.
    static bool hasTags(const QVariantMap &metadata);
    /// The keys that are text.
    static QStringList textKeys();

    /// Genres have numbers, which files may hold in place of the name. Empty: there is none with that number.
    static QString genreWithNumber(int number);
    static std::optional<int> numberOfGenre(const QString &genre);

private:
    int _version = 3;
    double _length = 0;
    bool _isNewSound = false;
    bool _keepsMarkers = true;
};

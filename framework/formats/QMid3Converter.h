#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <optional>

struct Cid3Header;

/// Turns metadata into the bytes of an ID3 tag, and back.
///
/// Frames that have no key of their own are kept under "QMUnknownID3Tags", so that opening and saving a file
/// loses nothing that other programs put there.
class QMid3Converter {
public:
    /// 2, 3 or 4: that of the last tag read, and the one that is written. 3 at first.
    int version() const { return _version; }
    void setVersion(int version);

    QByteArray dataFromTags(const QVariantMap &metadata) const;
    QVariantMap tagsFromData(const QByteArray &bytes);
    /// Adds what a tag says to metadata.
    static void extractMetadata(QVariantMap &metadata, Cid3Header tag);

    /// Whether there is anything to write but markers.
    static bool hasTags(const QVariantMap &metadata);

    /// Genres have numbers, which files may hold in place of the name. Empty: there is none with that number.
    static QString genreWithNumber(int number);
    static std::optional<int> numberOfGenre(const QString &genre);

private:
    int _version = 3;
};

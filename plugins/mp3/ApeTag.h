#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <vector>

/// The second kind of tag that MP3 files can have, behind the sound. Programs that measure loudness write it,
/// and some players prefer it to ID3.
class ApeTag {
public:
    /// The key of the metadata that stores the tag for when the file is written again.
    static constexpr char Key[] = "QMApeTag";

    /// The tag is empty if the bytes don't end with one.
    explicit ApeTag(const QByteArray &bytes);
    /// Returns the size of a tag from its last bytes, or 0 if there is none.
    static int64_t sizeFrom(const QByteArray &footer);
    static constexpr int64_t FooterBytes = 32;

    QVariantMap metadata() const;
    /// Applies the values that differ between before and metadata, but only to items that the tag already
    /// has.
    void update(const QVariantMap &metadata, const QVariantMap &before);
    /// Returns the texts without a metadata key, by their names.
    QMap<QString, QStringList> otherTexts() const;
    bool hasCueSheet() const { return find(CueSheet); }
    /// For a sound that is encoded again: removes its loudness, and all times.
    void removeMeasurements();
    /// Removes texts without a key, except those with the given names.
    void keepOtherTexts(const QStringList &names);
    /// Returns an empty array if the tag has no items.
    QByteArray bytes() const;

private:
    static constexpr char CueSheet[] = "Cuesheet";
    struct Item {
        quint32 flags;
        QByteArray key, value;
    };
    const Item *find(const char *key) const;
    void set(const char *key, QByteArray value);

    std::vector<Item> _items;
};

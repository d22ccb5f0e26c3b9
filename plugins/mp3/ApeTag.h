#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <vector>

/// The other kind of tag that MP3 files may have, behind the sound: programs that measure loudness write it,
/// and some players believe it more than ID3.
class ApeTag {
public:
    static constexpr char Key[] = "QMApeTag"; ///< of metadata: the tag, for when the file is written anew

    /// Nothing: the bytes don't end with one.
    explicit ApeTag(const QByteArray &bytes);
    /// How many bytes a tag has that ends with these. 0: none does.
    static int64_t sizeFrom(const QByteArray &footer);
    static constexpr int64_t FooterBytes = 32;

    QVariantMap metadata() const;
    /// Takes over what metadata says in another way now, and nothing that the tag doesn't speak of.
    void update(const QVariantMap &metadata, const QVariantMap &before);
    /// By their names: those that have no keys.
    QMap<QString, QStringList> otherTexts() const;
    bool hasCueSheet() const { return find(CueSheet); }
    /// For a sound that is encoded anew: without its loudness, and without times.
    void removeWhatWasMeasured();
    /// Takes away other texts, but for those with the given names.
    void keepOtherTexts(const QStringList &names);
    /// Empty: it says nothing.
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

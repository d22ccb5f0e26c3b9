#include "plugins/mp3/ApeTag.h"

#include "framework/base/CIOHandle.h"
#include "framework/formats/Artwork.h"
#include "framework/formats/MetadataKeys.h"
#include "platform/base/Text.h"

#include <QtEndian>
#include <algorithm>

namespace {

constexpr char Name[] = "APETAGEX", Cover[] = "Cover Art (Front)";
constexpr quint32 HasHeader = 1U << 31, IsHeader = 1U << 29;
const QString Separator = "; ";

struct ApeField {
    const char *name, *key;
};
constexpr ApeField ApeFields[] = {
    {"Title", key::Title},         {"Artist", key::Artist},       {"Album", key::Album},
    {"Year", key::Year},           {"Track", key::Track},         {"Genre", key::Genre},
    {"Comment", key::Comment},     {"Composer", key::Composer},   {"Conductor", key::Conductor},
    {"Copyright", key::Copyright}, {"Publisher", key::Publisher}, {"Album Artist", key::AlbumArtist},
    {"Lyrics", key::Lyrics},       {"ISRC", key::Isrc},
};

QString textOf(const QByteArray &value) {
    const auto unicode = platform::decodeText(value, platform::Encoding::Utf8);
    return unicode.value_or(QString::fromLatin1(value)).split(QChar(0), Qt::SkipEmptyParts).join(Separator);
}

/// Returns the picture, which follows the name of its file.
QImage coverIn(const QByteArray &value) { return artworkFromFile(value.mid(value.indexOf('\0') + 1)); }

/// Returns the header or the footer of a tag whose items have that many bytes.
QByteArray frameOf(size_t items, qsizetype bytes, quint32 flags) {
    CIOHandle frame;
    frame.SetNumberType(CStream::LittleEndian);
    frame.WriteData(Name, 8);
    frame << quint32(2000) << quint32(bytes + ApeTag::FooterBytes) << quint32(items) << flags << quint64(0);
    return frame.GetDatas();
}

} // namespace

int64_t ApeTag::sizeFrom(const QByteArray &footer) {
    if (footer.size() != FooterBytes || !footer.startsWith(Name))
        return 0;
    const auto size = qFromLittleEndian<quint32>(footer.data() + 12),
               flags = qFromLittleEndian<quint32>(footer.data() + 20);
    return flags & IsHeader || size < FooterBytes ? 0 : size + (flags & HasHeader ? FooterBytes : 0);
}

ApeTag::ApeTag(const QByteArray &bytes) {
    CIOHandle from(bytes);
    from.SetNumberType(CStream::LittleEndian);
    from.SetMarker(bytes.startsWith(Name) ? FooterBytes : 0);
    while (from.GetMarker() + FooterBytes < bytes.size()) {
        quint32 size;
        Item item;
        from >> size >> item.flags;
        const int64_t start = from.GetMarker(), end = bytes.indexOf('\0', start);
        if (end < start || end + size > bytes.size() - FooterBytes)
            return;
        item.key = from.ReadBytes(end - start);
        from.SetMarker(end + 1);
        item.value = from.ReadBytes(size);
        _items.push_back(item);
    }
}

const ApeTag::Item *ApeTag::find(const char *key) const {
    const auto found = std::ranges::find_if(
        _items, [&](const Item &item) { return item.key.compare(key, Qt::CaseInsensitive) == 0; });
    return found == _items.end() ? nullptr : &*found;
}

QVariantMap ApeTag::metadata() const {
    QVariantMap metadata;
    for (const auto &[name, key] : ApeFields)
        if (const Item *item = find(name))
            metadata[key] = textOf(item->value);
    if (const Item *item = find(Cover))
        if (const QImage cover = coverIn(item->value); !cover.isNull())
            metadata[key::Artwork] = cover;
    return metadata;
}

/// Changes the value of an existing item. An empty value removes it. If the item contained several texts, the
/// new value is split again.
void ApeTag::set(const char *key, QByteArray value) {
    const Item *item = find(key);
    if (!item)
        return;
    const auto place = _items.begin() + (item - _items.data());
    if (place->value.contains('\0') && !value.contains('\0'))
        value.replace(Separator.toUtf8(), QByteArray(1, '\0'));
    place->value = value;
    if (value.isEmpty())
        _items.erase(place);
}

void ApeTag::update(const QVariantMap &metadata, const QVariantMap &before) {
    for (const auto &[name, key] : ApeFields)
        if (const QString text = metadata[key].toString(); text != before[key].toString())
            set(name, text.toUtf8());
    if (const auto cover = artworkIn(metadata); cover != artworkIn(before))
        set(Cover, cover.isNull() ? QByteArray() : QByteArray("Cover\0", 6) + fileOfArtwork(cover));
}

static bool isMeasured(const QByteArray &name) {
    const QByteArray key = name.toUpper();
    return key.startsWith("REPLAYGAIN_") || key.startsWith("MP3GAIN_") || key == "CUESHEET";
}

void ApeTag::removeMeasurements() {
    std::erase_if(_items, [](const Item &item) { return isMeasured(item.key); });
}

QMap<QString, QStringList> ApeTag::otherTexts() const {
    constexpr quint32 Kind = 6; // the bits for the type of the value; 0 for text
    QMap<QString, QStringList> texts;
    for (const Item &item : _items) {
        const auto isItem = [&](const ApeField &field) {
            return item.key.compare(field.name, Qt::CaseInsensitive) == 0;
        };
        if (!(item.flags & Kind) && !isMeasured(item.key) && std::ranges::none_of(ApeFields, isItem))
            texts[QString::fromLatin1(item.key)] =
                QString::fromUtf8(item.value).split(QChar(0), Qt::SkipEmptyParts);
    }
    return texts;
}

void ApeTag::keepOtherTexts(const QStringList &names) {
    for (const QString &name : otherTexts().keys())
        if (!names.contains(name, Qt::CaseInsensitive))
            set(name.toLatin1().constData(), {});
}

QByteArray ApeTag::bytes() const {
    if (_items.empty())
        return {};
    CIOHandle items;
    items.SetNumberType(CStream::LittleEndian);
    for (const auto &[flags, key, value] : _items) {
        items << quint32(value.size()) << flags;
        items.WriteData(key.constData(), key.size() + 1);
        items.WriteData(value.constData(), value.size());
    }
    const qsizetype size = items.GetStreamLength();
    return frameOf(_items.size(), size, HasHeader | IsHeader) + items.GetDatas() +
           frameOf(_items.size(), size, HasHeader);
}

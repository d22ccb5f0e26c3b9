#include "framework/formats/Cid3Header.h"

#include "framework/base/CIOHandle.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string_view>

using platform::fourChars;

namespace {

constexpr int64_t HeaderSize = 10;
constexpr quint8 Unsynchronised = 0x80;
constexpr quint8 HasExtendedHeader = 0x40;
// What frames of version 2.4 may have of their own.
constexpr quint16 FrameUnsynchronised = 0x02;
constexpr quint16 FrameHasLength = 0x01;

/// Numbers of 28 bits, in which no byte has its highest bit set.
quint32 fromSynchSafe(quint32 number) {
    return (number & 0x7F) | (number >> 1 & 0x3F80) | (number >> 2 & 0x1FC000) | (number >> 3 & 0xFE00000);
}

quint32 toSynchSafe(quint32 number) {
    return (number & 0x7F) | (number << 1 & 0x7F00) | (number << 2 & 0x7F0000) | (number << 3 & 0x7F000000);
}

/// Tags that must not look like sound have a zero byte put behind each 0xFF.
QByteArray synchronised(const QByteArray &bytes) {
    QByteArray result;
    result.reserve(bytes.size());
    for (qsizetype i = 0; i < bytes.size(); i++)
        if (bytes[i] != 0 || i == 0 || bytes[i - 1] != '\xFF')
            result += bytes[i];
    return result;
}

struct ShortName {
    char old[4];
    quint32 id;
};
/// What version 2.2 calls them.
constexpr ShortName ShortNames[] = {
    {"COM", fourChars("COMM")}, {"GP1", fourChars("GRP1")}, {"PIC", fourChars("APIC")},
    {"PRV", fourChars("PRIV")}, {"TAL", fourChars("TALB")}, {"TBP", fourChars("TBPM")},
    {"TCM", fourChars("TCOM")}, {"TCO", fourChars("TCON")}, {"TCP", fourChars("TCMP")},
    {"TCR", fourChars("TCOP")}, {"TEN", fourChars("TENC")}, {"TP1", fourChars("TPE1")},
    {"TP2", fourChars("TPE2")}, {"TP3", fourChars("TPE3")}, {"TP4", fourChars("TPE4")},
    {"TPB", fourChars("TPUB")}, {"TRC", fourChars("TSRC")}, {"TRK", fourChars("TRCK")},
    {"TT1", fourChars("TIT1")}, {"TT2", fourChars("TIT2")}, {"TT3", fourChars("TIT3")},
    {"TYE", fourChars("TYER")}, {"ULT", fourChars("USLT")}, {"WAF", fourChars("WOAF")},
    {"WAR", fourChars("WOAR")}, {"WAS", fourChars("WOAS")},
};

bool isName(std::string_view name) {
    return std::all_of(name.begin(), name.end(),
                       [](char c) { return (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9'); });
}

/// Version 2.2 names the kind of a picture by three letters, the later ones by a MIME type.
QByteArray withMimeType(const QByteArray &data) {
    const QByteArray letters = data.mid(1, 3);
    return data.left(1) + (letters == "JPG" ? "image/jpeg" : "image/" + letters.toLower()) + '\0' +
           data.mid(4);
}

QByteArray withLetters(const QByteArray &data) {
    const qsizetype end = data.indexOf('\0', 1);
    const QByteArray type = data.mid(1, end - 1);
    return data.left(1) + (type == "image/jpeg" ? "JPG" : "PNG") + data.mid(end + 1);
}

enum class Found { Frame, Other, End };

Found parseShortFrame(CStream &stream, Cid3Tag &tag) {
    const QByteArray name = stream.ReadBytes(3);
    std::array<quint8, 3> size = {};
    stream.ReadData(size.data(), 3);
    if (name.size() < 3 || !isName({name.data(), 3}))
        return Found::End;
    tag.data = stream.ReadBytes(size[0] << 16 | size[1] << 8 | size[2]);
    const auto known = std::find_if(std::begin(ShortNames), std::end(ShortNames),
                                    [&](const ShortName &shortName) { return name == shortName.old; });
    if (known == std::end(ShortNames))
        return Found::Other;
    tag.id = known->id;
    if (tag.id == fourChars("APIC"))
        tag.data = withMimeType(tag.data);
    return Found::Frame;
}

Found parseFrame(CStream &stream, int version, bool unsynchronised, Cid3Tag &tag) {
    quint32 size;
    stream >> tag.id >> size >> tag.flags;
    const std::array<char, 4> name = platform::lettersOf(tag.id);
    if (!isName({name.data(), name.size()}))
        return Found::End;
    if (version == 4 && !(size & 0x80808080)) // some programs write plain numbers there
        size = fromSynchSafe(size);
    tag.data = stream.ReadBytes(size);
    if (version == 4) {
        if (tag.flags & FrameHasLength)
            tag.data.remove(0, 4);
        if (unsynchronised || tag.flags & FrameUnsynchronised)
            tag.data = synchronised(tag.data);
        tag.flags &= quint16(~(FrameHasLength | FrameUnsynchronised));
    }
    return Found::Frame;
}

void skipExtendedHeader(CStream &stream, int version) {
    quint32 size;
    stream >> size;
    stream.SetMarker(version == 4 ? int64_t(fromSynchSafe(size)) - 4 : size, CStream::Relative);
}

void dumpShortFrame(CStream &stream, const Cid3Tag &tag) {
    const auto known = std::find_if(std::begin(ShortNames), std::end(ShortNames),
                                    [&](const ShortName &shortName) { return shortName.id == tag.id; });
    const std::array<char, 4> name = platform::lettersOf(tag.id);
    const QByteArray data = tag.id == fourChars("APIC") ? withLetters(tag.data) : tag.data;
    stream.WriteData(known == std::end(ShortNames) ? name.data() : known->old, 3);
    stream << quint8(data.size() >> 16) << quint16(data.size());
    stream.WriteData(data.constData(), data.size());
}

} // namespace

bool Cid3Header::ParseFromStream(CStream &stream) {
    const int64_t start = stream.GetMarker();
    const CStream::NumberType order = stream.GetNumberType();
    stream.SetNumberType(CStream::BigEndian);
    const QByteArray name = stream.ReadBytes(3);
    quint8 major, revision, flags;
    quint32 size;
    stream >> major >> revision >> flags >> size;
    stream.SetNumberType(order);
    if (name != "ID3" || major < 2 || major > 4) {
        stream.SetMarker(start);
        return false;
    }
    QByteArray bytes = stream.ReadBytes(fromSynchSafe(size));
    tags.clear();
    version = major;

    if (flags & Unsynchronised && version < 4)
        bytes = synchronised(bytes);
    CIOHandle body(bytes);
    if (flags & HasExtendedHeader && version > 2)
        skipExtendedHeader(body, version);
    const int64_t smallest = version == 2 ? 6 : HeaderSize;
    while (body.GetStreamLength() - body.GetMarker() > smallest) {
        Cid3Tag tag{0};
        const Found found = version == 2 ? parseShortFrame(body, tag)
                                         : parseFrame(body, version, flags & Unsynchronised, tag);
        if (found == Found::End)
            break;
        if (found == Found::Frame)
            tags.push_back(std::move(tag));
    }
    return true;
}

void Cid3Header::DumpToStream(CStream &stream) const {
    CIOHandle body;
    for (const Cid3Tag &tag : tags) {
        if (version == 2) {
            dumpShortFrame(body, tag);
            continue;
        }
        const auto size = quint32(tag.data.size());
        body << tag.id << (version == 4 ? toSynchSafe(size) : size) << tag.flags;
        body.WriteData(tag.data.constData(), size);
    }
    stream.WriteData("ID3", 3);
    const CStream::NumberType order = stream.GetNumberType();
    stream.SetNumberType(CStream::BigEndian);
    stream << quint8(version) << quint8(0) << quint8(0) << toSynchSafe(quint32(body.GetStreamLength()));
    stream.SetNumberType(order);
    stream.WriteData(body.GetDatas().constData(), body.GetStreamLength());
}

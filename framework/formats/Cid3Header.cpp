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
// Flags of single frames in version 2.4.
constexpr quint16 FrameUnsynchronised = 0x02;
constexpr quint16 FrameHasLength = 0x01;

/// Convert numbers of 28 bits, in which no byte has its highest bit set.
quint32 fromSynchSafe(quint32 number) {
    return (number & 0x7F) | (number >> 1 & 0x3F80) | (number >> 2 & 0x1FC000) | (number >> 3 & 0xFE00000);
}

quint32 toSynchSafe(quint32 number) {
    return (number & 0x7F) | (number << 1 & 0x7F00) | (number << 2 & 0x7F0000) | (number << 3 & 0x7F000000);
}

/// In tags that must not look like sound, a zero byte follows each 0xFF.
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
/// The names of frames in version 2.2.
constexpr ShortName ShortNames[] = {
    {"BUF", fourChars("RBUF")}, {"CNT", fourChars("PCNT")}, {"COM", fourChars("COMM")},
    {"CRA", fourChars("AENC")}, {"ETC", fourChars("ETCO")}, {"EQU", fourChars("EQUA")},
    {"GEO", fourChars("GEOB")}, {"GP1", fourChars("GRP1")}, {"IPL", fourChars("IPLS")},
    {"LNK", fourChars("LINK")}, {"MCI", fourChars("MCDI")}, {"MLL", fourChars("MLLT")},
    {"PCS", fourChars("PCST")}, {"PIC", fourChars("APIC")}, {"POP", fourChars("POPM")},
    {"PRV", fourChars("PRIV")}, {"REV", fourChars("RVRB")}, {"RVA", fourChars("RVAD")},
    {"SLT", fourChars("SYLT")}, {"STC", fourChars("SYTC")}, {"TAL", fourChars("TALB")},
    {"TBP", fourChars("TBPM")}, {"TCM", fourChars("TCOM")}, {"TCO", fourChars("TCON")},
    {"TCP", fourChars("TCMP")}, {"TCR", fourChars("TCOP")}, {"TDA", fourChars("TDAT")},
    {"TDY", fourChars("TDLY")}, {"TEN", fourChars("TENC")}, {"TFT", fourChars("TFLT")},
    {"TIM", fourChars("TIME")}, {"TKE", fourChars("TKEY")}, {"TLA", fourChars("TLAN")},
    {"TLE", fourChars("TLEN")}, {"TMT", fourChars("TMED")}, {"TOA", fourChars("TOPE")},
    {"TOF", fourChars("TOFN")}, {"TOL", fourChars("TOLY")}, {"TOR", fourChars("TORY")},
    {"TOT", fourChars("TOAL")}, {"TP1", fourChars("TPE1")}, {"TP2", fourChars("TPE2")},
    {"TP3", fourChars("TPE3")}, {"TP4", fourChars("TPE4")}, {"TPA", fourChars("TPOS")},
    {"TPB", fourChars("TPUB")}, {"TRC", fourChars("TSRC")}, {"TRD", fourChars("TRDA")},
    {"TRK", fourChars("TRCK")}, {"TS2", fourChars("TSO2")}, {"TSA", fourChars("TSOA")},
    {"TSC", fourChars("TSOC")}, {"TSI", fourChars("TSIZ")}, {"TSP", fourChars("TSOP")},
    {"TSS", fourChars("TSSE")}, {"TST", fourChars("TSOT")}, {"TT1", fourChars("TIT1")},
    {"TT2", fourChars("TIT2")}, {"TT3", fourChars("TIT3")}, {"TXT", fourChars("TEXT")},
    {"TXX", fourChars("TXXX")}, {"TYE", fourChars("TYER")}, {"UFI", fourChars("UFID")},
    {"ULT", fourChars("USLT")}, {"WAF", fourChars("WOAF")}, {"WAR", fourChars("WOAR")},
    {"WAS", fourChars("WOAS")}, {"WCM", fourChars("WCOM")}, {"WCP", fourChars("WCOP")},
    {"WPB", fourChars("WPUB")}, {"WXX", fourChars("WXXX")},
};

bool isName(std::string_view name) {
    return std::all_of(name.begin(), name.end(),
                       [](char c) { return (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9'); });
}

/// Version 2.2 names the type of a picture by three letters, later versions by a MIME type.
QByteArray withMimeType(const QByteArray &data) {
    const QByteArray letters = data.mid(1, 3);
    return data.left(1) + (letters == "JPG" ? "image/jpeg" : "image/" + letters.toLower()) + '\0' +
           data.mid(4);
}

QByteArray withLetters(const QByteArray &data) {
    const qsizetype end = data.indexOf('\0', 1);
    const QByteArray type = data.mid(1, end - 1).toUpper();
    const QByteArray letters = type == "IMAGE/JPEG" ? "JPG" : type.mid(type.indexOf('/') + 1, 3);
    return data.left(1) + letters.leftJustified(3) + data.mid(end + 1);
}

/// Returns false if there are no more frames.
bool parseShortFrame(CStream &stream, Cid3Tag &tag) {
    const QByteArray name = stream.ReadBytes(3);
    std::array<quint8, 3> size = {};
    stream.ReadData(size.data(), 3);
    if (name.size() < 3 || !isName({name.data(), 3}))
        return false;
    tag.data = stream.ReadBytes(size[0] << 16 | size[1] << 8 | size[2]);
    const auto known = std::find_if(std::begin(ShortNames), std::end(ShortNames),
                                    [&](const ShortName &shortName) { return name == shortName.old; });
    tag.id = known == std::end(ShortNames)
                 ? quint32(quint8(name[0]) << 24 | quint8(name[1]) << 16 | quint8(name[2]) << 8 | ' ')
                 : known->id;
    if (tag.id == fourChars("APIC"))
        tag.data = withMimeType(tag.data);
    return true;
}

/// Returns whether another frame, or only padding, follows after that many bytes.
bool goesOnBehind(CStream &stream, quint32 size) {
    const int64_t start = stream.GetMarker(), rest = stream.GetStreamLength() - start - size;
    if (rest <= 0)
        return rest == 0;
    stream.SetMarker(start + size);
    const QByteArray name = stream.ReadBytes(std::min<int64_t>(rest, 4));
    stream.SetMarker(start);
    return name.count('\0') == name.size() || isName({name.data(), size_t(name.size())});
}

/// In version 2.4, the size is a number of 28 bits, but some programs write a plain one.
quint32 sizeOfFrame(CStream &stream, quint32 number) {
    const quint32 size = fromSynchSafe(number);
    const bool isPlain = number & 0x80808080 || (!goesOnBehind(stream, size) && goesOnBehind(stream, number));
    return isPlain ? number : size;
}

bool parseFrame(CStream &stream, int version, bool unsynchronised, Cid3Tag &tag) {
    quint32 size;
    stream >> tag.id >> size >> tag.flags;
    const std::array<char, 4> name = platform::lettersOf(tag.id);
    if (!isName({name.data(), name.size()}))
        return false;
    if (version == 4)
        size = sizeOfFrame(stream, size);
    tag.data = stream.ReadBytes(size);
    if (version == 4) {
        if (tag.flags & FrameHasLength)
            tag.data.remove(0, 4);
        if (unsynchronised || tag.flags & FrameUnsynchronised)
            tag.data = synchronised(tag.data);
        tag.flags &= quint16(~(FrameHasLength | FrameUnsynchronised));
    }
    return true;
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

Cid3Tag::Frames Cid3Tag::framesFromStream(CStream &stream, int version, bool unsynchronised) {
    Frames frames;
    const int64_t smallest = version == 2 ? 6 : HeaderSize;
    while (stream.GetStreamLength() - stream.GetMarker() > smallest) {
        Cid3Tag frame{0};
        frame.version = version;
        if (!(version == 2 ? parseShortFrame(stream, frame)
                           : parseFrame(stream, version, unsynchronised, frame)))
            break;
        frames.push_back(std::move(frame));
    }
    return frames;
}

void Cid3Tag::dumpFrames(const Frames &frames, CStream &stream, int version) {
    for (const Cid3Tag &frame : frames) {
        const auto size = quint32(frame.data.size());
        if (version == 2) {
            dumpShortFrame(stream, frame);
        } else if ((frame.id & 0xFF) != ' ') {
            stream << frame.id << (version == 4 ? toSynchSafe(size) : size) << frame.flags;
            stream.WriteData(frame.data.constData(), size);
        }
    }
}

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
    version = major;

    if (flags & Unsynchronised && version < 4)
        bytes = synchronised(bytes);
    CIOHandle body(bytes);
    if (flags & HasExtendedHeader && version > 2)
        skipExtendedHeader(body, version);
    tags = Cid3Tag::framesFromStream(body, version, flags & Unsynchronised);
    return true;
}

void Cid3Header::DumpToStream(CStream &stream) const {
    CIOHandle body;
    Cid3Tag::dumpFrames(tags, body, version);
    stream.WriteData("ID3", 3);
    const CStream::NumberType order = stream.GetNumberType();
    stream.SetNumberType(CStream::BigEndian);
    stream << quint8(version) << quint8(0) << quint8(0) << toSynchSafe(quint32(body.GetStreamLength()));
    stream.SetNumberType(order);
    stream.WriteData(body.GetDatas().constData(), body.GetStreamLength());
}

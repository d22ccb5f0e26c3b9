#pragma once

#include "framework/base/CIOHandle.h"
#include "platform/base/FourChars.h"

#include <QtEndian>
#include <initializer_list>
#include <vector>

namespace mp4 {
constexpr quint32 Movie = platform::fourChars("moov"), Tags = platform::fourChars("udta"),
                  Track = platform::fourChars("trak"), TrackHeader = platform::fourChars("tkhd"),
                  References = platform::fourChars("tref"), Media = platform::fourChars("mdia"),
                  Handler = platform::fourChars("hdlr"), MediaInfo = platform::fourChars("minf"),
                  Table = platform::fourChars("stbl"), Descriptions = platform::fourChars("stsd"),
                  Sizes = platform::fourChars("stsz"), Chunks = platform::fourChars("stsc"),
                  Places = platform::fourChars("stco"), WidePlaces = platform::fourChars("co64"),
                  Samples = platform::fourChars("mdat"), Edits = platform::fourChars("edts");
}

/// An atom of the head of an MPEG-4 file or a QuickTime film, with the atoms inside it. Atoms of unknown
/// types stay unchanged.
struct Mp4Atom {
    quint32 type = 0;
    QByteArray content = {}; ///< the bytes before the first inner atom
    std::vector<Mp4Atom> atoms = {};
    QByteArray rest = {}; ///< the bytes behind the last inner atom

    /// Parses the content of an atom.
    static Mp4Atom from(quint32 type, const QByteArray &content, int depth = 0);
    QByteArray bytes() const;

    /// Returns the first atom on a path, such as "mdia" and "minf", or null if there is none.
    Mp4Atom *find(std::initializer_list<quint32> path);
    const Mp4Atom *find(std::initializer_list<quint32> path) const {
        return const_cast<Mp4Atom *>(this)->find(path);
    }
    /// Returns the content of the atom on a path, or an empty array if there is none.
    QByteArray contentOf(std::initializer_list<quint32> path) const;
    void remove(quint32 type);
};

/// Returns the bytes of several numbers in their order, as big-endian integers.
template <StreamNumber... T> QByteArray packed(T... numbers) {
    CIOHandle stream;
    (stream << ... << numbers);
    return stream.GetDatas();
}
/// Returns 0 if the bytes end before the number.
template <StreamNumber T> T numberAt(const QByteArray &bytes, qsizetype place) {
    return place + qsizetype(sizeof(T)) <= bytes.size() ? qFromBigEndian<T>(bytes.data() + place) : T();
}
template <StreamNumber T> void setNumberAt(QByteArray &bytes, qsizetype place, T number) {
    if (place + qsizetype(sizeof(T)) <= bytes.size())
        qToBigEndian(number, bytes.data() + place);
}

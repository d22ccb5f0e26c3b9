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
                  Samples = platform::fourChars("mdat");
}

/// A piece of the head of an MPEG-4 file or a QuickTime film, with the pieces in it. What nobody here knows
/// stays as it is.
struct Mp4Atom {
    quint32 type = 0;
    QByteArray content = {}; ///< stands before the atoms in it, if there are any
    std::vector<Mp4Atom> atoms = {};
    QByteArray rest = {}; ///< stands behind them

    /// Takes the content apart.
    static Mp4Atom from(quint32 type, const QByteArray &content, int depth = 0);
    QByteArray bytes() const;

    /// The first one on a way down, such as "mdia" and "minf". Null: there is none.
    Mp4Atom *find(std::initializer_list<quint32> path);
    const Mp4Atom *find(std::initializer_list<quint32> path) const {
        return const_cast<Mp4Atom *>(this)->find(path);
    }
    /// Of the atom there; nothing where it is missing.
    QByteArray contentOf(std::initializer_list<quint32> path) const;
    void remove(quint32 type);
};

/// Numbers one behind the other, as such files have them.
template <StreamNumber... T> QByteArray packed(T... numbers) {
    CIOHandle stream;
    (stream << ... << numbers);
    return stream.GetDatas();
}
/// 0: the bytes end before it.
template <StreamNumber T> T numberAt(const QByteArray &bytes, qsizetype place) {
    return place + qsizetype(sizeof(T)) <= bytes.size() ? qFromBigEndian<T>(bytes.data() + place) : T();
}
template <StreamNumber T> void setNumberAt(QByteArray &bytes, qsizetype place, T number) {
    if (place + qsizetype(sizeof(T)) <= bytes.size())
        qToBigEndian(number, bytes.data() + place);
}

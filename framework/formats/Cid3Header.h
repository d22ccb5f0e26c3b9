#pragma once

#include "platform/base/FourChars.h"

#include <QByteArray>
#include <vector>

class CStream;

/// One frame of an ID3 tag: a title, a picture. Frames have the names and the form of version 2.3, whatever
/// version they come from. A name of three letters, and a blank, is one of 2.2 that has no other.
struct Cid3Tag {
    quint32 id;
    QByteArray data = {};
    quint16 flags = 0;
    int version = 3; ///< of the tag from which it came

    using Frames = std::vector<Cid3Tag>;
    /// Frames that follow each other, as in a tag or in a frame that holds others.
    static Frames framesFromStream(CStream &stream, int version, bool unsynchronised = false);
    static void dumpFrames(const Frames &frames, CStream &stream, int version);
};

/// An ID3 tag of version 2.2, 2.3 or 2.4.
struct Cid3Header {
    int version = 3;
    Cid3Tag::Frames tags = {{platform::fourChars("TENC"), QByteArray("\0Velmora Pro", 12)}};

    /// Reads the tag at the marker, which is behind it afterwards. No: there is none of these versions, and
    /// nothing changes.
    bool ParseFromStream(CStream &stream);
    void DumpToStream(CStream &stream) const;
};

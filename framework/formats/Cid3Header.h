#pragma once

#include "platform/base/FourChars.h"

#include <QByteArray>
#include <vector>

class CStream;

/// One frame of an ID3 tag, such as a title or a picture. Frames are stored with the names and in the form of
/// version 2.3, whatever version they come from. A name of three letters and a blank is one of version 2.2
/// without a counterpart.
struct Cid3Tag {
    quint32 id;
    QByteArray data = {};
    quint16 flags = 0;
    int version = 3; ///< the version of the tag from which the frame comes

    using Frames = std::vector<Cid3Tag>;
    /// Reads a sequence of frames, from a tag or from a frame that contains others.
    static Frames framesFromStream(CStream &stream, int version, bool unsynchronised = false);
    static void dumpFrames(const Frames &frames, CStream &stream, int version);
};

/// An ID3 tag of version 2.2, 2.3 or 2.4.
struct Cid3Header {
    int version = 3;
    Cid3Tag::Frames tags = {{platform::fourChars("TENC"), QByteArray("\0Velmora Pro", 12)}};

    /// Reads the tag at the marker, and moves the marker behind it. Returns false, and changes nothing, if
    /// there is no tag of a known version.
    bool ParseFromStream(CStream &stream);
    void DumpToStream(CStream &stream) const;
};

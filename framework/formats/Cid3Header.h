#pragma once

#include "platform/base/FourChars.h"

#include <QByteArray>
#include <vector>

class CStream;

/// One thing that an ID3 tag says: a title, a picture.
struct Cid3Tag {
    quint32 id;
    QByteArray data = {};
    quint16 flags = 0;
};

/// An ID3 tag of version 2.2, 2.3 or 2.4. Its frames have the names and the form of 2.3, whatever version
/// they come from.
struct Cid3Header {
    int version = 3;
    std::vector<Cid3Tag> tags = {{platform::fourChars("TENC"), QByteArray("\0Velmora Pro", 12)}};

    /// Reads the tag at the marker, which is behind it afterwards. No: there is none of these versions, and
    /// nothing changes.
    bool ParseFromStream(CStream &stream);
    void DumpToStream(CStream &stream) const;
};

#pragma once

#include "platform/audio/StreamDescription.h"

#include <QByteArray>
#include <QVariantMap>

class CStream;

/// The header of an AU file.
struct AuHeader {
    platform::StreamDescription format; ///< empty if there is no header, or its format isn't supported
    int64_t position = 0;               ///< the position of the samples
    int64_t bytes = -1;                 ///< the size of all samples; -1 if they extend to the end of the file
    QByteArray text = {};               ///< lines such as "title=…", in any order

    static AuHeader read(CStream &file);
    void write(CStream &file) const;
};

/// Adds the tags in these lines to the metadata. Lines with unknown tags are kept there, too.
void readAuText(const QByteArray &text, QVariantMap &metadata);
QByteArray auText(const QVariantMap &metadata);

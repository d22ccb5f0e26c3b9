#pragma once

#include "platform/audio/StreamDescription.h"

#include <QByteArray>
#include <QVariantMap>

class CStream;

/// What stands before the samples of an AU file.
struct AuHeader {
    platform::StreamDescription format; ///< empty: there is none, or nobody here knows it
    int64_t position = 0;               ///< of the samples
    int64_t bytes = -1;                 ///< of all samples; -1: up to the end of the file
    QByteArray text = {};               ///< lines such as "title=…", in any order

    static AuHeader read(CStream &file);
    void write(CStream &file) const;
};

/// Adds to metadata what the lines say, and the lines for which it has no keys.
void readAuText(const QByteArray &text, QVariantMap &metadata);
QByteArray auText(const QVariantMap &metadata);

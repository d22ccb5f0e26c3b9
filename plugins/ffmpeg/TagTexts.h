#pragma once

#include <QByteArray>
#include <QString>
#include <taglib/tstringlist.h>

// Conversions between the texts and bytes of TagLib and Qt.

inline QString textFrom(const TagLib::String &text) { return QString::fromStdString(text.to8Bit(true)); }

/// Several artists or genres become one text, as in the metadata.
inline QString textFrom(const TagLib::StringList &texts) { return textFrom(texts.toString("; ")).trimmed(); }

inline TagLib::String textFor(const QString &text) {
    return TagLib::String(text.toStdString(), TagLib::String::UTF8);
}

inline QByteArray bytesFrom(const TagLib::ByteVector &bytes) {
    return QByteArray(bytes.data(), qsizetype(bytes.size()));
}

inline TagLib::ByteVector bytesFor(const QByteArray &bytes) {
    return TagLib::ByteVector(bytes.constData(), uint(bytes.size()));
}

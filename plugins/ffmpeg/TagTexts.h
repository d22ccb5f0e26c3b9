#pragma once

#include "framework/base/CFile.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/services/QMProcessing.h"

#include <QStringList>
#include <taglib/tstringlist.h>

// Between the texts and bytes of TagLib and those of Qt.

inline QString textFrom(const TagLib::String &text) { return QString::fromStdString(text.to8Bit(true)); }

/// Several artists or genres are one text in metadata.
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

/// TagLib doesn't notice a full disk: asks beforehand whether there is room for tags of that size, and a file
/// that has to be moved for them.
inline platform::Result<> makeRoomForTags(const QString &path, int64_t bytes) {
    CFile file(CFileRec(path), CFile::ReadWrite);
    file.SetMarker(file.GetStreamLength());
    file.ExpectData(bytes + (1 << 16));
    return resultOf(file);
}

/// All of a file, for tags to be changed in the copy.
inline platform::Result<> copyWhole(const QString &path, const QString &copy, QMProcessing &task) {
    CFile from(CFileRec(path), CFile::ReadOnly), to(CFileRec(copy), CFile::ReadWrite);
    if (!from.IsValid())
        return resultOf(from);
    if (platform::Result<> copied =
            copyBytes(from, from.GetStreamLength(), to, [&](double done) { return task.progressTask(done); });
        !copied)
        return copied;
    to.CloseFile();
    return resultOf(to);
}

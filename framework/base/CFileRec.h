#pragma once

#include "platform/system/FileTypes.h"

/// The path of a file, with the codes by which old programs of the Mac recognise it.
class CFileRec {
public:
    CFileRec() = default;
    /// Without codes, the record gets those of the existing file.
    explicit CFileRec(const QString &path, platform::FileType codes = {});

    const QString &GetFullName() const { return _path; }
    QString GetName() const;
    /// Returns the ending: "wav" for "Song.WAV". A name whose only dot is at its beginning or end has none.
    QString GetNameEnd() const;

    uint32_t GetType() const { return _codes.type; }
    uint32_t GetCreator() const { return _codes.creator; }

private:
    QString _path;
    platform::FileType _codes;
};

#pragma once

#include "platform/system/FileTypes.h"

/// Names a file, with the codes that old programs of the Mac know it by.
class CFileRec {
public:
    CFileRec() = default;
    /// Without codes: those that the file has.
    explicit CFileRec(const QString &path, platform::FileType codes = {});

    const QString &GetFullName() const { return _path; }
    QString GetName() const;
    /// "wav" for "Song.WAV". A name that only begins or ends with a dot has none.
    QString GetNameEnd() const;

    uint32_t GetType() const { return _codes.type; }
    uint32_t GetCreator() const { return _codes.creator; }

private:
    QString _path;
    platform::FileType _codes;
};

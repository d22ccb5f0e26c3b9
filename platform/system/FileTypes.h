#pragma once

#include <QString>

namespace platform {

/// The type and the creator by which old programs of the Mac recognise a file: four characters each, the
/// first in the highest byte. 0 means none.
struct FileType {
    uint32_t type = 0;
    uint32_t creator = 0;
    bool operator==(const FileType &) const = default;
};

/// Both use the attributes in which files from a Mac keep their types. A file system without attributes has
/// no types.
FileType fileType(const QString &path);
void setFileType(const QString &path, FileType type);

} // namespace platform

#pragma once

#include <QString>

namespace platform {

/// What old programs of the Mac know a file by: four characters each, the first in the highest byte; 0 is
/// none.
struct FileType {
    uint32_t type = 0;
    uint32_t creator = 0;
    bool operator==(const FileType &) const = default;
};

/// None on a file system that can't keep them. They lie where files keep theirs that come from a Mac.
FileType fileType(const QString &path);
void setFileType(const QString &path, FileType type);

} // namespace platform

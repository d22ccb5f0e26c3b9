#include "app/shell/FileState.h"

#include "platform/system/Files.h"

#include <sys/stat.h>

FileState FileState::of(const QString &path) {
    struct stat found;
    if (stat(platform::systemPath(path), &found) != 0)
        return {};
    return {found.st_dev, found.st_ino, found.st_size,
            found.st_mtim.tv_sec * 1'000'000'000 + found.st_mtim.tv_nsec};
}

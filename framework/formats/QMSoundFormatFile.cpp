#include "framework/formats/QMSoundFormatFile.h"

#include "platform/system/FileTypes.h"
#include "platform/system/Files.h"

using platform::Result;

Result<> replaceSoundFile(const QString &path, const std::function<Result<>(const QString &)> &write) {
    auto replacement = platform::FileReplacement::begin(path);
    if (!replacement)
        return replacement.error();
    if (Result<> written = write(replacement->path()); !written)
        return written;

    // A replacement inherits all that was attached to the old file, which may have been of another format.
    const platform::FileType type = platform::fileType(replacement->path());
    if (Result<> done = replacement->commit(); !done)
        return done;
    if (platform::fileType(path) != type)
        platform::setFileType(path, type);
    return {};
}

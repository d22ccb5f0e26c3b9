#include "framework/formats/QMSoundFormatFile.h"

#include "framework/base/CFile.h"
#include "platform/base/Errors.h"
#include "platform/events/Threads.h"
#include "platform/system/FileTypes.h"
#include "platform/system/Files.h"

#include <algorithm>
#include <memory>

using platform::Result;

Result<> replaceSoundFile(const QString &path, const std::function<Result<>(const QString &)> &write) {
    auto replacement = platform::FileReplacement::begin(path);
    if (!replacement)
        return replacement.error();
    if (Result<> written = write(replacement->path()); !written)
        return written;

    // A replacement inherits the attributes of the old file, whose format may have been another one.
    const platform::FileType type = platform::fileType(replacement->path());
    // Deleting a long file takes the system some time, so its last reference is released in the background.
    const auto old = std::make_shared<CFile>(CFileRec(path), CFile::ReadOnly);
    if (Result<> done = replacement->commit(); !done)
        return done;
    platform::async([old] { old->CloseFile(); });
    if (platform::fileType(path) != type)
        platform::setFileType(path, type);
    return {};
}

Result<> resultOf(CFile &file) {
    if (const int code = file.LastError())
        return platform::errorWithCode(code);
    return {};
}

Result<> copyBytes(CFile &from, int64_t bytes, CFile &to, const std::function<bool(double)> &progress) {
    constexpr int64_t BlockBytes = 4 << 20;
    for (int64_t left = bytes; left > 0;) {
        const QByteArray block = from.ReadBytes(std::min(BlockBytes, left));
        to.WriteData(block.constData(), block.size());
        for (CFile *file : {&from, &to})
            if (Result<> result = resultOf(*file); !result)
                return result;
        left -= block.size();
        if (progress(1 - double(left) / double(bytes)))
            return platform::Error::cancelled();
    }
    return {};
}

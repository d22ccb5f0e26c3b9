#include "plugins/ffmpeg/ChangedCopy.h"

#include "framework/formats/QMSoundFormatFile.h"
#include "framework/services/QMProcessing.h"

using platform::Result;

Result<std::unique_ptr<CTempFile>> changedCopy(CFile &file, QMProcessing &task,
                                               const std::function<void(CTempFile &copy)> &change) {
    auto copy = std::make_unique<CTempFile>();
    copy->CheckSpace(file.GetStreamLength());
    file.SetMarker(0);
    const auto cancelled = [&](double) { return task.cancelled(); };
    if (const Result<> copied = copyBytes(file, file.GetStreamLength(), *copy, cancelled); !copied)
        return copied.error();
    change(*copy);
    copy->CloseFile(); // writes the file to the disk
    if (const Result<> written = resultOf(*copy); !written)
        return written.error();
    return copy;
}

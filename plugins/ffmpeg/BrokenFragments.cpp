#include "plugins/ffmpeg/BrokenFragments.h"

#include "framework/model/QMDataFragment.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "plugins/ffmpeg/ChangedCopy.h"
#include "plugins/ffmpeg/Mp4Atom.h"

#include <algorithm>

using platform::fourChars, platform::Result;

namespace {

constexpr quint32 Fragment = fourChars("moof");
constexpr int WideHeaderBytes = 16; ///< of an atom whose size has 64 bits

struct Stretch {
    int64_t start, end;
};

/// Returns that many bytes, or those up to the end of the file.
QByteArray bytesAt(CFile &file, int64_t place, int64_t most) {
    file.SetMarker(place);
    return file.ReadBytes(std::min(most, file.GetStreamLength() - place));
}

struct Header {
    quint32 type = 0;
    int64_t bytes = 0; ///< of the atom; 0 if no whole one begins there

    static Header at(CFile &file, int64_t place) {
        const QByteArray bytes = bytesAt(file, place, WideHeaderBytes);
        const int64_t rest = file.GetStreamLength() - place;
        const auto size = numberAt<quint32>(bytes, 0);
        const int64_t length = size == 0 ? rest : size == 1 ? int64_t(numberAt<quint64>(bytes, 8)) : size;
        const bool hasName = std::ranges::all_of(bytes.mid(4, 4), [](char c) { return c >= ' '; });
        return {numberAt<quint32>(bytes, 4), hasName && length >= 8 && length <= rest ? length : 0};
    }
};

/// Returns the position of the next fragment, or -1 if there is none.
int64_t nextFragment(CFile &file, int64_t from, QMProcessing &task) {
    constexpr int64_t Block = 1 << 20;
    const QByteArray beginning = packed(Fragment, quint32(16), fourChars("mfhd"));
    for (int64_t place = from; place < file.GetStreamLength() && !task.cancelled(); place += Block) {
        const qsizetype found = bytesAt(file, place, Block + beginning.size()).indexOf(beginning);
        if (found >= 0)
            return place + found - 4;
    }
    return -1;
}

std::vector<Stretch> brokenIn(CFile &file, QMProcessing &task) {
    std::vector<Stretch> broken;
    Header last;
    for (int64_t place = 0; place + 8 <= file.GetStreamLength();) {
        const Header header = Header::at(file, place);
        if (header.bytes == 0) {
            const int64_t next = nextFragment(file, place + WideHeaderBytes + 4, task);
            if (next < 0)
                break;
            // A fragment without its samples has most often lost its own end, too.
            broken.push_back({last.type == Fragment ? place - last.bytes : place, next});
            place = next;
        }
        place += header.bytes;
        last = header;
    }
    return broken;
}

} // namespace

Result<std::unique_ptr<CTempFile>> copyWithoutBrokenFragments(const QString &path, QMProcessing &task) try {
    CFile file(CFileRec(path), CFile::ReadOnly);
    const std::vector<Stretch> broken = brokenIn(file, task);
    if (broken.empty())
        return nullptr;
    return changedCopy(file, task, [&](CTempFile &copy) {
        for (const auto &[start, end] : broken) {
            copy.SetMarker(start);
            copy << quint32(1) << fourChars("free") << quint64(end - start);
        }
    });
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

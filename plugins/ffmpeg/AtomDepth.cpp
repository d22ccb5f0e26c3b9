#include "plugins/ffmpeg/AtomDepth.h"

#include "framework/base/CStream.h"
#include "platform/base/FourChars.h"

#include <algorithm>
#include <vector>

using platform::fourChars;

static constexpr quint32 Holders[] = {fourChars("moov"), fourChars("udta"), fourChars("mdia"),
                                      fourChars("ilst"), fourChars("stbl"), fourChars("minf"),
                                      fourChars("moof"), fourChars("traf"), fourChars("trak")};
static constexpr quint32 FirstInMeta[] = {fourChars("hdlr"), fourChars("ilst"), fourChars("mhdr"),
                                          fourChars("ctry"), fourChars("lang")};

/// Returns the number of bytes before the first inner atom in an atom of that type, whose content is at the
/// marker, or -1 if it contains none.
static int64_t bytesBeforeAtoms(CStream &file, quint32 type) {
    if (type == fourChars("stsd"))
        return 8;
    if (type == fourChars("meta")) { // in some files, this atom begins with a version
        quint32 size, first;
        file >> size >> first;
        file.SetMarker(-8, CStream::Relative);
        return std::ranges::count(FirstInMeta, first) ? 0 : 4;
    }
    return std::ranges::count(Holders, type) ? 0 : -1;
}

bool nestsTooDeep(CStream &file) {
    constexpr size_t Deepest = 100; // usual files have 7 levels
    std::vector<int64_t> ends = {file.GetStreamLength()};
    file.SetMarker(0);
    while (!ends.empty() && ends.size() < Deepest) {
        const int64_t start = file.GetMarker();
        if (start + 8 > ends.front())
            return false;
        if (start >= ends.back()) {
            ends.pop_back();
            continue;
        }
        quint32 size, type;
        quint64 wideSize = 0;
        file >> size >> type;
        if (size == 1)
            file >> wideSize;
        const int64_t rest = ends.front() - start,
                      length = size == 0 ? rest : int64_t(size == 1 ? wideSize : size);
        if (length < 8 || length > rest)
            return false;
        if (const int64_t before = bytesBeforeAtoms(file, type); before >= 0) {
            file.SetMarker(before, CStream::Relative);
            ends.push_back(start + length);
        } else {
            file.SetMarker(start + length);
        }
    }
    return !ends.empty();
}

#include "plugins/shared/OggPages.h"

#include <algorithm>

bool OggPages::next(ogg_page &page) {
    constexpr int64_t Some = 1 << 16;
    while (ogg_sync_pageout(&_sync, &page) != 1) {
        const int64_t bytes = std::min(Some, _file.GetStreamLength() - _file.GetMarker());
        if (bytes <= 0)
            return false;
        _file.ReadData(ogg_sync_buffer(&_sync, Some), bytes);
        ogg_sync_wrote(&_sync, bytes);
    }
    return true;
}

bool endsInsidePage(CFile &file) {
    constexpr qsizetype HeaderBytes = 27, CountAt = 26, MostPageBytes = HeaderBytes + 255 + 255 * 255;
    const int64_t length = file.GetStreamLength();
    file.SetMarker(std::max<int64_t>(length - MostPageBytes, 0));
    const QByteArray end = file.ReadBytes(MostPageBytes);
    const qsizetype start = end.lastIndexOf("OggS");
    if (start < 0)
        return false;
    const QByteArray page = end.mid(start);
    const qsizetype count = page.size() < HeaderBytes ? 0 : quint8(page[CountAt]);
    qsizetype bytes = HeaderBytes + count;
    for (const char size : page.mid(HeaderBytes, count))
        bytes += quint8(size);
    return page.size() < bytes;
}

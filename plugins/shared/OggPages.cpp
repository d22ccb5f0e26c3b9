#include "plugins/shared/OggPages.h"

#include <QByteArrayView>
#include <algorithm>

bool OggPages::next(ogg_page &page) {
    for (;;) {
        const int left = _sync.fill - _sync.returned;
        const bool isPage = left > 0 && QByteArrayView(_sync.data + _sync.returned, left).startsWith("OggS");
        const long found = ogg_sync_pageseek(&_sync, &page);
        if (found > 0)
            return true;
        if (found == 0 && readMore())
            continue;
        if (found == 0 && left == 0)
            return false;
        _foundDamage |= isPage;
        if (found == 0) { // a damaged page may claim to be longer than the file, and hides those behind it
            _sync.returned++;
            _sync.headerbytes = _sync.bodybytes = 0;
        }
    }
}

bool OggPages::readMore() {
    constexpr int64_t Some = 1 << 16;
    const int64_t bytes = std::min(Some, _file.GetStreamLength() - _file.GetMarker());
    const int64_t read = bytes > 0 ? _file.ReadData(ogg_sync_buffer(&_sync, Some), bytes) : 0;
    ogg_sync_wrote(&_sync, read);
    return read > 0;
}

bool hasDamagedPage(CFile &file) {
    file.SetMarker(0);
    OggPages pages(file);
    for (ogg_page page; pages.next(page);)
        ;
    return pages.foundDamage();
}

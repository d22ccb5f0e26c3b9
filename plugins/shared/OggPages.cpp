#include "plugins/shared/OggPages.h"

#include <QByteArrayView>
#include <QtEndian>
#include <algorithm>

OggShift OggShift::from(const ogg_page &page, int64_t soundFrames) {
    constexpr int64_t Least = -(int64_t(1) << 40); // what is below comes from no cut
    const int64_t position = ogg_page_granulepos(&page);
    // Only the last page may omit some of its sound.
    const bool isEarly = position < soundFrames && position > Least && !ogg_page_eos(&page);
    return {ogg_page_serialno(&page), ogg_page_pageno(&page), isEarly ? soundFrames - position : 0};
}

bool OggPages::next(ogg_page &page) {
    for (;;) {
        const int left = _sync.fill - _sync.returned;
        const bool isPage = left > 0 && QByteArrayView(_sync.data + _sync.returned, left).startsWith("OggS");
        const long found = ogg_sync_pageseek(&_sync, &page);
        if (found > 0) {
            move(page);
            return true;
        }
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

void OggPages::move(ogg_page &page) const {
    constexpr int PositionAt = 6;
    const int64_t position = ogg_page_granulepos(&page);
    const bool hasPosition = position != -1; // otherwise no packet ends on this page
    int64_t moved = 0;
    if (!hasPosition || _shift.frames == 0 || ogg_page_serialno(&page) != _shift.serial ||
        ogg_page_pageno(&page) < _shift.page || qAddOverflow(position, _shift.frames, &moved))
        return;
    qToLittleEndian(moved, page.header + PositionAt);
    ogg_page_checksum_set(&page);
}

bool isOneWholeSong(CFile &file) {
    file.SetMarker(0);
    OggPages pages(file);
    bool isOne = true, wasFirst = true;
    for (ogg_page page; pages.next(page);) {
        const bool isFirst = ogg_page_bos(&page);
        isOne &= wasFirst || !isFirst; // all streams of a song begin before its sound
        wasFirst = isFirst;
    }
    return isOne && !pages.foundDamage();
}

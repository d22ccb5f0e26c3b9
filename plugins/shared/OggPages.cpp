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

#pragma once

#include "framework/base/CFile.h"

#include <ogg/ogg.h>

/// Reads the pages of an Ogg file, beginning at the marker. Damaged pages are left out.
class OggPages {
public:
    explicit OggPages(CFile &file) : _file(file) { ogg_sync_init(&_sync); }
    ~OggPages() { ogg_sync_clear(&_sync); }
    Q_DISABLE_COPY_MOVE(OggPages)

    /// Returns false if there are no more pages.
    bool next(ogg_page &page);

private:
    CFile &_file;
    ogg_sync_state _sync;
};

/// Returns whether a file ends in the middle of a page, so that its end is missing.
bool endsInsidePage(CFile &file);

/// Converts pages to packets, or packets to pages.
struct OggStream : ogg_stream_state {
    explicit OggStream(int serial) { ogg_stream_init(this, serial); }
    ~OggStream() { ogg_stream_clear(this); }
    Q_DISABLE_COPY_MOVE(OggStream)
};

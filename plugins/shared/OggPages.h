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
    /// Returns the position in the file behind the last page.
    int64_t position() const { return _file.GetMarker() - (_sync.fill - _sync.returned); }
    /// Returns whether a page was damaged or incomplete so far.
    bool foundDamage() const { return _foundDamage; }

private:
    bool readMore();

    CFile &_file;
    ogg_sync_state _sync;
    bool _foundDamage = false;
};

/// Returns whether a page of a file is damaged or incomplete.
bool hasDamagedPage(CFile &file);

/// Converts pages to packets, or packets to pages.
struct OggStream : ogg_stream_state {
    explicit OggStream(int serial) { ogg_stream_init(this, serial); }
    ~OggStream() { ogg_stream_clear(this); }
    Q_DISABLE_COPY_MOVE(OggStream)
};

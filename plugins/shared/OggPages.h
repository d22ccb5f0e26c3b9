#pragma once

#include "framework/base/CFile.h"

#include <ogg/ogg.h>

/// The pages of an Ogg file, from the marker on. Damaged ones are left out.
class OggPages {
public:
    explicit OggPages(CFile &file) : _file(file) { ogg_sync_init(&_sync); }
    ~OggPages() { ogg_sync_clear(&_sync); }
    Q_DISABLE_COPY_MOVE(OggPages)

    /// No: that was the last one.
    bool next(ogg_page &page);

private:
    CFile &_file;
    ogg_sync_state _sync;
};

/// Whether the end of the file is missing: a part of the last page, and whatever followed.
bool endsInsidePage(CFile &file);

/// Makes packets of pages, or pages of packets.
struct OggStream : ogg_stream_state {
    explicit OggStream(int serial) { ogg_stream_init(this, serial); }
    ~OggStream() { ogg_stream_clear(this); }
    Q_DISABLE_COPY_MOVE(OggStream)
};

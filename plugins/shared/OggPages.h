#pragma once

#include "framework/base/CFile.h"

#include <ogg/ogg.h>

/// How much later the positions of a stream have to be. A cut that didn't encode the sound again may leave
/// positions that are too small for it: decoders refuse such files, or drop sound at the end of a page.
struct OggShift {
    int serial = 0;
    long page = 0; ///< the number of the first page with sound and a position
    int64_t frames = 0;

    /// Returns the shift for a stream, from that page and the number of frames up to its end.
    static OggShift from(const ogg_page &page, int64_t soundFrames);
};

/// Reads the pages of an Ogg file, beginning at the marker. Damaged pages are left out.
class OggPages {
public:
    explicit OggPages(CFile &file, const OggShift &shift = {}) : _file(file), _shift(shift) {
        ogg_sync_init(&_sync);
    }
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
    void move(ogg_page &page) const;

    CFile &_file;
    const OggShift _shift;
    ogg_sync_state _sync;
    bool _foundDamage = false;
};

/// Returns whether no page of a file is damaged or incomplete, and no other song follows the first one.
bool isOneWholeSong(CFile &file);

/// Converts pages to packets, or packets to pages.
struct OggStream : ogg_stream_state {
    explicit OggStream(int serial) { ogg_stream_init(this, serial); }
    ~OggStream() { ogg_stream_clear(this); }
    Q_DISABLE_COPY_MOVE(OggStream)
};

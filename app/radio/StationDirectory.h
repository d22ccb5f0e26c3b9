#pragma once

#include "platform/base/Result.h"

#include <QVariantMap>
#include <vector>

/// A station as settings keep it, with texts: "stream" is its name, "url" its address, and "format" and
/// "bitrate" are for the user. The user's own ones have a "genre".
using Station = QVariantMap;

struct Genre {
    QString name;
    std::vector<Station> stations; ///< by their names
};
using Genres = std::vector<Genre>;

bool isListedBefore(const Station &a, const Station &b);

/// The stations of a listing such as Icecast's: XML, which may be compressed with gzip. Those that can't be
/// played, or are there twice, are left out, and genres with few of them are put together as "other", at the
/// end. Of a damaged one, what stands before the damage.
platform::Result<Genres> genresInListing(const QByteArray &listing);

/// Those of the public directory, which is asked once a day at most: a copy is kept. Waits for the server.
platform::Result<Genres> fetchStationDirectory();

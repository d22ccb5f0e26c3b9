#pragma once

#include "platform/base/Result.h"

#include <QVariantMap>
#include <vector>

/// A station in the form in which settings store it. All values are texts: "stream" is the name and "url" the
/// address. "format" and "bitrate" are shown to the user. The user's own stations also have a "genre".
using Station = QVariantMap;

struct Genre {
    QString name;
    std::vector<Station> stations; ///< sorted by name
};
using Genres = std::vector<Genre>;

/// Returns the stations in a list such as Icecast's, which is XML and may be compressed with gzip. Stations
/// that can't be played and duplicates are left out. Genres with few stations are combined to "other" at the
/// end. A damaged list is read up to the damage.
platform::Result<Genres> genresInListing(const QByteArray &listing);

/// Returns the stations of the public directory. Requests it at most once a day, and keeps a copy. Waits for
/// the server.
platform::Result<Genres> fetchStationDirectory();

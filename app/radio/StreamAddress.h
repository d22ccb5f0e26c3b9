#pragma once

#include "platform/network/Http.h"

/// Returns a complete address. Like in a browser, users may leave out "http://".
QString wholeAddress(const QString &typed);

/// Returns the address of a station's sound. If the station's address is that of a playlist, fetches the
/// list, for a limited time. If that doesn't contain a valid address, returns the address of the list.
QUrl streamAddress(const QUrl &station, const platform::HttpCancelled &cancelled);

/// Returns the first address in a playlist, or an empty one if there is none.
QUrl urlFromPLS(const QString &list);
/// Does the same for a list whose addresses may be relative to its own.
QUrl urlFromM3U(const QString &list, const QUrl &location);

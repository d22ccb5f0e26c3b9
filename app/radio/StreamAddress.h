#pragma once

#include "platform/network/Http.h"

/// An address as people type it into a browser, too: without "http://".
QString wholeAddress(const QString &typed);

/// Where the sound of a station comes from, whose address may be that of a playlist. Playlists are fetched,
/// for a limited time. Where one leads nowhere, its own address is the answer.
QUrl streamAddress(const QUrl &station, const platform::HttpCancelled &cancelled);

/// The first address in a playlist; an empty one where there is none.
QUrl urlFromPLS(const QString &list);
/// The same of one that may have addresses relative to its own.
QUrl urlFromM3U(const QString &list, const QUrl &location);

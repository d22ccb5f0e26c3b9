/*
 * Matches tag names by their beginnings, ignoring case, so that "REPLAYGAIN_TRACK_GAIN" and
 * "replaygain_album_peak" both count as loudness.
 */
#include "framework/formats/SameSound.h"

#include <QString>
#include <algorithm>

bool tellsLoudness(const QString &name) {
    constexpr const char *Beginnings[] = {"REPLAYGAIN_", "R128_", "ITUNNORM"};
    return std::ranges::any_of(Beginnings, [&](const char *beginning) {
        return name.startsWith(QLatin1String(beginning), Qt::CaseInsensitive);
    });
}

#include "framework/model/MarkerCuts.h"

#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSoundSelection.h"

#include <algorithm>

void cutMarkers(QMMarkerList &markers, const QMSoundSelection &range, int64_t soundEnd) {
    const QMMarkerList::Markers inside = markers.markersFrom(range.start(), range.end());
    markers.clearMarkers(range);
    if (inside.empty() || inside.front().position > 0 || range.end() >= soundEnd)
        return;
    const auto chapter = std::find_if(inside.rbegin(), inside.rend(),
                                      [](const QMMarker &marker) { return marker.length == 0; });
    if (chapter == inside.rend() || chapter->position == range.end())
        return;
    QMMarker first = *chapter;
    first.position = 0;
    markers.insertMarkers({first}, {0, 0});
}

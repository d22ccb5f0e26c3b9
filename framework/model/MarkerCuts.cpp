#include "framework/model/MarkerCuts.h"

#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSoundSelection.h"

#include <algorithm>

using Markers = QMMarkerList::Markers;

/// Returns the remaining parts of regions that begin in the range and end behind it, with positions from its
/// end.
static Markers restsOfRegions(Markers inside, const QMSoundSelection &range) {
    for (QMMarker &marker : inside) {
        marker.length = marker.position < range.end() ? marker.position + marker.length - range.end() : 0;
        marker.position = 0;
    }
    std::erase_if(inside, [](const QMMarker &marker) { return marker.length <= 0; });
    return inside;
}

/// Returns the chapter that continues behind the range after its beginning is cut off, or nothing if a marker
/// begins there, or if there is no chapter.
static Markers firstChapter(const Markers &inside, const QMSoundSelection &range) {
    const auto chapter = std::find_if(inside.rbegin(), inside.rend(),
                                      [](const QMMarker &marker) { return marker.length == 0; });
    if (chapter == inside.rend() || inside.front().position > 0 || chapter->position == range.end())
        return {};
    QMMarker first = *chapter;
    first.position = 0;
    return {first};
}

void cutMarkers(QMMarkerList &markers, const QMSoundSelection &range, int64_t soundEnd) {
    const Markers inside = markers.markersFrom(range.start(), range.end());
    markers.clearMarkers(range);
    if (range.end() >= soundEnd)
        return;
    markers.insertMarkers(restsOfRegions(inside, range), {range.start(), range.start()});
    markers.insertMarkers(firstChapter(inside, range), {0, 0});
}

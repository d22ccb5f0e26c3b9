#pragma once

#include <cstdint>

class QMMarkerList;
class QMSoundSelection;

/// Takes a range out of the markers when it is cut out of a sound that ends there. As clearMarkers() does,
/// but the chapter with which the sound begins afterwards keeps its marker.
void cutMarkers(QMMarkerList &markers, const QMSoundSelection &range, int64_t soundEnd);

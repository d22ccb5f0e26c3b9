#pragma once

#include <cstdint>

class QMMarkerList;
class QMSoundSelection;

/// Takes a range out of the markers when it is cut out of a sound that ends there. As clearMarkers() does,
/// but the chapter with which the sound begins afterwards keeps its marker, and a region whose beginning is
/// cut off begins at the cut.
void cutMarkers(QMMarkerList &markers, const QMSoundSelection &range, int64_t soundEnd);

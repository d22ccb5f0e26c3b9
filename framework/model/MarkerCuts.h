#pragma once

#include <cstdint>

class QMMarkerList;
class QMSoundSelection;

/// Removes a range from the markers when it is cut out of a sound that ends at soundEnd. In contrast to
/// clearMarkers(), the chapter with which the sound then begins keeps its marker, and a region that loses its
/// beginning starts at the cut.
void cutMarkers(QMMarkerList &markers, const QMSoundSelection &range, int64_t soundEnd);

#pragma once

#include "framework/formats/MetadataKeys.h"
#include "framework/model/QMMarkerList.h"

#include <QVariantMap>

/// Returns the markers in metadata, or none where it has no list of them.
inline QMMarkerList::Markers markersIn(const QVariantMap &metadata) {
    const auto list = platform::archivedObject<QMMarkerList>(metadata[key::Markers]);
    return list ? list->markers() : QMMarkerList::Markers();
}

inline void setMarkers(QVariantMap &metadata, const QMMarkerList::Markers &markers) {
    metadata[key::Markers] = platform::archivedValue(std::make_shared<QMMarkerList>(markers));
}

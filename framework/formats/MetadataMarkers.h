#pragma once

#include "framework/model/QMMarkerList.h"

#include <QVariantMap>

/// Returns the markers that the metadata contains as an archived list ("QMMarkerList"), or none if there is
/// no list.
inline QMMarkerList::Markers markersIn(const QVariantMap &metadata) {
    const auto list = platform::archivedObject<QMMarkerList>(metadata["QMMarkerList"]);
    return list ? list->markers() : QMMarkerList::Markers();
}

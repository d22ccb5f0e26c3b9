#pragma once

#include "framework/model/QMMarkerList.h"

#include <QVariantMap>

/// Those that metadata holds as an archived list ("QMMarkerList"); none without one.
inline QMMarkerList::Markers markersIn(const QVariantMap &metadata) {
    const auto list = platform::archivedObject<QMMarkerList>(metadata["QMMarkerList"]);
    return list ? list->markers() : QMMarkerList::Markers();
}

#pragma once

#include "framework/model/QMMarkerList.h"

#include <QIcon>

class QComboBox;

// What the places where markers are edited have in common.

/// Puts a marker in the place of another, or removes that one. The next new marker goes on from it. Nothing
/// happens when the marker has gone or moved meanwhile.
void replaceMarker(QMMarkerList &markers, const QMMarker &marker, const std::optional<QMMarker> &by);

/// The next new one goes on from it.
void addMarker(QMMarkerList &markers, const QMMarker &marker);

/// An entry for each colour that markers have, in their order.
void addMarkerColors(QComboBox *box);
QIcon markerColorIcon(int colorIndex);
QString markerColorName(int colorIndex);

/// Names for several markers: "Song 09" is followed by "Song 10". Without a number all have the same.
class MarkerNames {
public:
    explicit MarkerNames(const QString &first);
    QString next();

private:
    QString _before, _after;
    qint64 _number = 0;
    qsizetype _digits = 0;
};

#pragma once

#include "framework/model/QMMarkerList.h"

#include <QIcon>

class QComboBox;

// Functions that are common to all places where markers are edited.

/// Replaces a marker, or removes it if `by` is empty. The name and the colour of the next new marker follow
/// from the replacement. Does nothing if the marker has been removed or changed meanwhile.
void replaceMarker(QMMarkerList &markers, const QMMarker &marker, const std::optional<QMMarker> &by);

/// Adds a marker, from which the name and the colour of the next new one follow.
void addMarker(QMMarkerList &markers, const QMMarker &marker);

/// Adds an entry for each colour of markers, in the order of their indices.
void addMarkerColors(QComboBox *box);
QIcon markerColorIcon(int colorIndex);
QString markerColorName(int colorIndex);

/// Generates names for several markers: "Song 09" is followed by "Song 10". A name without a number is
/// repeated.
class MarkerNames {
public:
    explicit MarkerNames(const QString &first);
    QString next();

private:
    QString _before, _after;
    qint64 _number = 0;
    qsizetype _digits = 0;
};

#pragma once

#include <QColor>
#include <QString>
#include <QVariantMap>
#include <cstdint>

/// A named place in a sound.
struct QMMarker {
    QString name;
    int64_t position = 0;
    int colorIndex = 0;
    int64_t length = 0;     ///< of the region that begins there for other programs, in frames
    QVariantMap notes = {}; ///< what they say about it, as the format of the file keeps it
    bool operator==(const QMMarker &) const = default;

    static constexpr int Colors = 6;
    /// As it looks on a light or a dark window. Colour 0 for an index that there isn't.
    static QColor colorForIndex(int index, bool dark);

    /// A new marker, which goes on counting where the last one stopped: "Take 9" is followed by "Take 10",
    /// and "Chorus" by "Chorus 2". Its colour is the last one chosen.
    static QMMarker markerAt(int64_t position);
    /// For one that has none: "Marker 01".
    static QString nameWithNumber(size_t number);
    /// Makes this the marker that the next new one follows.
    void save() const;
};

/// Where a position lies in a sound that has so many times the frames: at another rate, or stretched.
int64_t scaledPosition(int64_t position, double ratio);

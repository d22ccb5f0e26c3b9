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
    int64_t length = 0;     ///< of the region that begins at the marker, in frames; used by other programs
    QVariantMap notes = {}; ///< the notes of other programs, in the form of the file's format
    bool operator==(const QMMarker &) const = default;

    static constexpr int Colors = 6;
    /// Returns the colour for a light or a dark window. An invalid index counts as 0.
    static QColor colorForIndex(int index, bool dark);

    /// Returns a new marker with the last colour chosen. Its name continues that of the last marker: "Take 9"
    /// is followed by "Take 10", and "Chorus" by "Chorus 2".
    static QMMarker markerAt(int64_t position);
    /// Returns the name for a marker without one: "Marker 01".
    static QString nameWithNumber(size_t number);
    /// Remembers this marker, so that the next new one continues its name.
    void save() const;
};

/// Returns a position in a sound whose number of frames is multiplied by the ratio, after a change of rate or
/// by stretching.
int64_t scaledPosition(int64_t position, double ratio);

#pragma once

#include "framework/model/QMMarkerList.h"

/// Markers as a cue sheet. This is a text with positions in a sound, for programs that burn or split it.
///
/// Its times have a resolution of 1/75 second. A remark of our own keeps the rest of a marker's position, and
/// another one its colour. So a marker that is read again is at exactly the same frame.
struct CueSheet {
    QString title;
    QString file;
    QString fileType;  ///< "WAVE", "MP3" or "AIFF"
    QString performer; ///< left out if empty

    /// Returns the sheet in UTF-8.
    QByteArray text(const QMMarkerList::Markers &markers, double rate) const;

    /// Returns the type for a file's extension, such as "WAVE" for "wav".
    static QString typeOfExtension(const QString &extension);
    /// Reads the markers of a sheet. Skips lines that it doesn't understand. Returns none if the text isn't
    /// UTF-8.
    static QMMarkerList::Markers markersIn(const QByteArray &text, double rate);
};

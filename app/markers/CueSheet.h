#pragma once

#include "framework/model/QMMarkerList.h"

/// Markers as a cue sheet: a text that names the places of a sound, for programs that burn or split it.
///
/// Its times count 75ths of a second. What a marker lies behind such a time stands in a remark of our own,
/// and so does its colour: read again, a marker is at the very frame where it was.
struct CueSheet {
    QString title;
    QString file;
    QString fileType;  ///< "WAVE", "MP3" or "AIFF"
    QString performer; ///< empty: nobody is named

    /// In UTF-8.
    QByteArray text(const QMMarkerList::Markers &markers, double rate) const;

    /// "WAVE" for "wav".
    static QString typeOfExtension(const QString &extension);
    /// What can't be understood is left out; there is nothing to understand in what isn't UTF-8.
    static QMMarkerList::Markers markersIn(const QByteArray &text, double rate);
};

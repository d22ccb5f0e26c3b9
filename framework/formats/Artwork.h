#pragma once

#include <QByteArray>
#include <QImage>

// Metadata holds a cover picture as a QImage ("QMArtwork"), files hold it as a PNG or JPEG file. Any thread.

/// Null when the bytes are no picture.
QImage artworkFromFile(const QByteArray &file);

/// The file that the picture came from, or nothing.
QByteArray originalOfArtwork(const QImage &artwork);

/// The file that the picture came from, so that it goes from one sound file to the next without being
/// encoded again; else a PNG file.
QByteArray fileOfArtwork(const QImage &artwork);

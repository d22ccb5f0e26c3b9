#pragma once

#include <QByteArrayList>
#include <QImage>

// Metadata holds a cover picture as a QImage ("QMArtwork"), files hold it as a PNG or JPEG file. Any thread.

/// The endings of files that can be artwork. All of them are bitmaps: drawings such as SVG can name other
/// files of the user, whose content would go into what is saved.
QByteArrayList artworkKinds();

/// Whatever picture comes from outside is decoded here. Null when the bytes are none of these kinds.
QImage artworkFromFile(const QByteArray &file);

/// The file that the picture came from, or nothing.
QByteArray originalOfArtwork(const QImage &artwork);

/// The file that the picture came from, so that it goes from one sound file to the next without being
/// encoded again; else a PNG file.
QByteArray fileOfArtwork(const QImage &artwork);

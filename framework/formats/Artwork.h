#pragma once

#include <QByteArrayList>
#include <QImage>
#include <QVariantMap>

// Cover pictures: a QImage in the metadata (key::Artwork), and a PNG or JPEG file inside sound files.
// Thread-safe.

/// Returns the endings of supported files. They are all bitmaps: drawings such as SVG can refer to other
/// files of the user, whose content would then be saved with the sound.
QByteArrayList artworkKinds();

/// Returns the cover in metadata; null where it has none.
QImage artworkIn(const QVariantMap &metadata);

/// Decodes a picture. All pictures from outside go through this function. Returns a null image if the file
/// isn't of a supported kind.
QImage artworkFromFile(const QByteArray &file);

/// Returns the file from which the picture was decoded, or an empty array if there is none.
QByteArray originalOfArtwork(const QImage &artwork);

/// Returns the file from which the picture was decoded, so that pictures pass from one sound file to another
/// without being encoded again, or else a PNG file.
QByteArray fileOfArtwork(const QImage &artwork);

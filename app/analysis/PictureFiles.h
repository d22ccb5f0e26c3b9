#pragma once

#include "app/shell/FileKinds.h"
#include "platform/base/Result.h"

#include <QImage>

class SonogramPaper;

/// Returns the kinds of pictures in which a sonogram can be exported.
QList<FileKind> pictureKinds();

/// Writes a picture of the kind that the path's suffix tells. Don't call it on the main thread, which has to
/// paint.
platform::Result<> writePicture(const SonogramPaper &paper, const QString &path);

// For the main thread:
QByteArray pdfOf(const SonogramPaper &paper); ///< one page, as large as the sonogram
QImage imageOf(const SonogramPaper &paper);   ///< with a white background

#pragma once

#include "app/shell/FileKinds.h"
#include "platform/base/Result.h"

#include <QImage>

class SonogramPaper;

/// The kinds of pictures that a sonogram is exported as.
QList<FileKind> pictureKinds();

/// As the kind that the path's suffix names. Not the main thread's: that one paints.
platform::Result<> writePicture(const SonogramPaper &paper, const QString &path);

// The main thread's:
QByteArray pdfOf(const SonogramPaper &paper); ///< a page of its own size
QImage imageOf(const SonogramPaper &paper);   ///< on white

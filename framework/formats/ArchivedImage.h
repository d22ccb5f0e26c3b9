#pragma once

#include "platform/base/KeyedArchive.h"

/// For platform::writeArchive: keeps a QImage as programs of the Mac do.
std::shared_ptr<platform::Archivable> archivedImage(const QVariant &value);

/// For the archives that hold images. One that can't be shown is a null QImage.
platform::ArchiveDecoders imageDecoders();

#pragma once

#include "platform/base/KeyedArchive.h"

/// For platform::writeArchive: encodes a QImage in the same form as programs of the Mac.
std::shared_ptr<platform::Archivable> archivedImage(const QVariant &value);

/// Returns the decoders for archives that contain images. An image that can't be decoded becomes a null
/// QImage.
platform::ArchiveDecoders imageDecoders();

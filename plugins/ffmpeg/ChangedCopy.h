#pragma once

#include "framework/model/CTempFile.h"
#include "platform/base/Result.h"

#include <functional>
#include <memory>

class QMProcessing;

/// Returns a temporary copy of a damaged file in which a function has overwritten the damage. Throws a
/// QMStorageError if there is too little space.
platform::Result<std::unique_ptr<CTempFile>> changedCopy(CFile &file, QMProcessing &task,
                                                         const std::function<void(CTempFile &copy)> &change);

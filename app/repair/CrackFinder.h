#pragma once

#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/base/Result.h"

#include <optional>

class QMProcessing;

/// Returns the next click from a position on. A click lasts a few milliseconds, and is at least twice as
/// steep as the sound around it, of which there is too little near the ends of the sound. With a sensitivity
/// of 0, most audible clicks are found. Higher ones also find fainter clicks, and sounds that only resemble
/// clicks.
platform::Result<std::optional<QMSoundSelection>> findCrack(const QMSoundData &data, int64_t from,
                                                            double sensitivity, QMProcessing &task);

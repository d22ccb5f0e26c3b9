#pragma once

#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/base/Result.h"

#include <optional>

class QMProcessing;

/// The next click from a place on: a few milliseconds, with some sound around them in which nothing is half
/// as steep. At the ends of the sound there is too little around. With a sensitivity of 0 most clicks are
/// found that one hears, with more also fainter ones, and what only sounds like them.
platform::Result<std::optional<QMSoundSelection>> findCrack(const QMSoundData &data, int64_t from,
                                                            double sensitivity, QMProcessing &task);

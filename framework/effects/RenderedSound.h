#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <functional>

class QMEffectSource;
class QMProcessing;

/// All that a source delivers, as samples of that quality. Long sounds are worked out in parts, side by side,
/// if the source has others like it; the function gives each what it works on.
platform::Result<QMSoundData> renderedSound(QMEffectSource &source,
                                            const std::function<void(QMEffectSource &)> &prepare,
                                            const QMSoundQuality &quality, QMProcessing &task);

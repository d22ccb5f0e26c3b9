#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <functional>

class QMEffectSource;
class QMProcessing;

/// Renders the whole output of a source as sound data of that quality. If the source supports copies by
/// another(), long sounds are rendered in parallel parts; prepare is called for each copy to give it its
/// input.
platform::Result<QMSoundData> renderedSound(QMEffectSource &source,
                                            const std::function<void(QMEffectSource &)> &prepare,
                                            const QMSoundQuality &quality, QMProcessing &task);

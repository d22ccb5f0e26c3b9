#pragma once

#include "platform/audio/Devices.h"

/// Listens to an input device, or to whatever else an AudioRoute can name as its input. All who hear the same
/// one share a stream of it, which runs as the user wishes for that device (QMDeviceWish). The main thread's.
platform::Result<std::unique_ptr<platform::AudioStream>> openInput(const QString &id,
                                                                   platform::AudioStream::Turn turn);

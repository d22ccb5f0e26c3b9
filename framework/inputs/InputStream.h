#pragma once

#include "platform/audio/Devices.h"

/// Opens an input device, or any other input that an AudioRoute can name. All listeners of the same input
/// share one stream, which runs with the user's settings for that device (QMDeviceWish). Main thread only.
platform::Result<std::unique_ptr<platform::AudioStream>> openInput(const QString &id,
                                                                   platform::AudioStream::Turn turn);

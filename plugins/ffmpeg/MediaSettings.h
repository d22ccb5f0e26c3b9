#pragma once

#include "plugins/ffmpeg/MediaKind.h"

/// Returns the name of a codec for the user.
QString nameOfCodec(uint32_t code);

/// Lets the user choose how the sound is encoded. Returns false if the user cancels.
bool editMediaSettings(const MediaKind &kind, QVariantMap &settings);

#pragma once

#include "plugins/ffmpeg/MediaKind.h"

/// For the user.
QString nameOfCodec(uint32_t code);

/// Lets the user choose how the sound is encoded. No: the user cancelled.
bool editMediaSettings(const MediaKind &kind, QVariantMap &settings);

#pragma once

#include "plugins/ffmpeg/MediaKind.h"

/// Lets the user choose how the sound is encoded. No: the user cancelled.
bool editMediaSettings(const MediaKind &kind, QVariantMap &settings);

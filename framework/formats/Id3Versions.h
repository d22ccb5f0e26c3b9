#pragma once

#include "framework/formats/Cid3Header.h"

/// Converts frames of a tag to the form of another version: their texts, and the names of frames about the
/// people involved.
void convertFrames(Cid3Tag::Frames &frames, int version);

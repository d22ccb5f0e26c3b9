#pragma once

#include "framework/formats/Cid3Header.h"

/// Gives frames that come from a tag of another version the form that they have in this one: texts, and the
/// names of frames that say who took part.
void convertFrames(Cid3Tag::Frames &frames, int version);

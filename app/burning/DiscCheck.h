#pragma once

#include "app/burning/DiscLayout.h"
#include "platform/base/Result.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

/// A frame of audio in a file, at any alignment.
struct DiscFrame {
    std::array<uint8_t, 4> bytes; ///< those of the left sample, followed by those of the right one
};

/// A track as it should have been written. The low byte of each sample comes first.
struct WrittenTrack {
    int64_t place; ///< the position on the disc, in frames from the beginning of the first track
    std::span<const DiscFrame> frames;
};

/// Returns whether a drive has read all tracks as they should have been written. In `read`, the high byte of
/// each sample comes first. The silence before the first track, whose length is given, may be missing.
///
/// Drives read audio shifted by some hundred frames in either direction. The shift is the same for the whole
/// disc, and doesn't count as an error.
bool isSameDisc(const std::vector<WrittenTrack> &written, std::span<const DiscFrame> read, int64_t silence);
/// Does the same for the WAV file of a layout, and a file with the data that a drive has read.
platform::Result<bool> isSameDisc(const DiscLayout &layout, const QString &soundFile, const QString &copy);

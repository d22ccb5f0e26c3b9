#pragma once

#include "app/burning/DiscLayout.h"
#include "platform/base/Result.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

/// A frame as it lies in a file, at any place.
struct DiscFrame {
    std::array<uint8_t, 4> bytes; ///< of the left sample, then of the right one
};

/// A track as it was to be written: the low byte of each sample comes first.
struct WrittenTrack {
    int64_t place; ///< on the disc: frames from the beginning of the first track
    std::span<const DiscFrame> frames;
};

/// Whether a drive has read all tracks as they were to be written, where the high byte comes first.
/// Silence of the given length may come before the first one, or be left out.
///
/// Drives deliver audio shifted by some hundred frames, one way or the other but the same for the whole disc:
/// that is no fault of it.
bool isSameDisc(const std::vector<WrittenTrack> &written, std::span<const DiscFrame> read, int64_t silence);
/// The same for the WAV file of a layout, and what a drive has read into another file.
platform::Result<bool> isSameDisc(const DiscLayout &layout, const QString &soundFile, const QString &copy);

#pragma once

#include <QByteArray>
#include <cstdint>

/// Appends an encoded FLAC frame with another frame number. The frame's present number must be below 128.
void appendFlacFrame(QByteArray &frames, const uint8_t *frame, size_t bytes, uint64_t number);

#pragma once

#include <QByteArray>
#include <cstdint>

/// Puts another number into an encoded FLAC frame, which had one below 128, and adds it to others.
void appendFlacFrame(QByteArray &frames, const uint8_t *frame, size_t bytes, uint64_t number);

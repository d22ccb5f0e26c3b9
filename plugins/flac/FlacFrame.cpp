#include "plugins/flac/FlacFrame.h"

#include <array>
#include <span>

namespace {

constexpr int NumberAt = 4; ///< the position of the number in bytes
constexpr int CheckBytes = 2;

/// Calculates a checksum that begins with 0, and processes the highest bit first.
template <class Sum, Sum Polynomial> Sum checksumOf(std::span<const char> bytes) {
    constexpr int Above = 8 * sizeof(Sum) - 8;
    static constexpr auto Table = [] {
        std::array<Sum, 256> table{};
        for (unsigned byte = 0; byte < 256; byte++) {
            unsigned sum = byte << Above;
            for (int bit = 0; bit < 8; bit++)
                sum = sum << 1 ^ (sum >> (Above + 7) & 1 ? Polynomial : 0);
            table[byte] = Sum(sum);
        }
        return table;
    }();
    Sum sum = 0;
    for (const char byte : bytes)
        sum = Sum(Table[(sum >> Above ^ uint8_t(byte)) & 0xFF] ^ (Above ? sum << 8 : 0));
    return sum;
}

/// Appends a number in the form of a UTF-8 character, but with up to 36 bits.
void appendNumber(QByteArray &bytes, uint64_t number) {
    if (number < 0x80) {
        bytes.append(char(number));
        return;
    }
    int more = 1; // number of bytes behind the first one
    while (number >> (5 * more + 6))
        more++;
    bytes.append(char(0xFF00 >> (more + 1) | number >> (6 * more)));
    while (more-- > 0)
        bytes.append(char(0x80 | (number >> (6 * more) & 0x3F)));
}

/// Returns the size of the fields behind the number, which exist if the codes for length and rate aren't
/// sufficient.
int extraBytes(const uint8_t *frame) {
    const int length = frame[2] >> 4, rate = frame[2] & 0xF;
    const int ofLength = length == 6 ? 1 : length == 7 ? 2 : 0;
    return ofLength + (rate == 12 ? 1 : rate == 13 || rate == 14 ? 2 : 0);
}

} // namespace

void appendFlacFrame(QByteArray &frames, const uint8_t *frame, size_t bytes, uint64_t number) {
    const auto *from = reinterpret_cast<const char *>(frame);
    // The position behind the header's checksum.
    const int extra = extraBytes(frame), sound = NumberAt + 1 + extra + 1;
    const qsizetype start = frames.size();
    const auto written = [&] { return std::span(frames.constData() + start, size_t(frames.size() - start)); };
    frames.append(from, NumberAt);
    appendNumber(frames, number);
    frames.append(from + NumberAt + 1, extra);
    frames.append(char(checksumOf<uint8_t, 0x07>(written())));
    frames.append(from + sound, qsizetype(bytes) - sound - CheckBytes);
    const auto sum = checksumOf<uint16_t, 0x8005>(written());
    frames.append(char(sum >> 8)).append(char(sum));
}

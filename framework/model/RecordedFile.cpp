#include "framework/model/RecordedFile.h"

#include "platform/base/FourChars.h"

#include <cmath>
#include <limits>
#include <vector>

static_assert(sizeof(WaveHeader) == 82);

/// As it is read from a file.
static consteval uint32_t id(const char (&name)[5]) { return __builtin_bswap32(platform::fourChars(name)); }

WaveHeader::WaveHeader(const QMSoundQuality &quality) :
    type(id("WAVE")),
    sizesBytes(28),
    format(id("fmt ")),
    formatBytes(18),
    tag(quality.bytes() == 4 ? 3 : 1),
    channels(uint16_t(quality.channels())),
    rate(uint32_t(std::lround(quality.rate()))),
    bytesPerSecond(rate * uint32_t(quality.sample())),
    frameBytes(uint16_t(quality.sample())),
    bits(uint16_t(quality.bytes() * 8)),
    data(id("data")) {
    setLength(0);
}

bool WaveHeader::isWave() const { return type == id("WAVE") && data == id("data") && frameBytes > 0; }

void WaveHeader::setLength(int64_t bytesOfSamples) {
    constexpr uint32_t InSizes = std::numeric_limits<uint32_t>::max();
    longFormBytes = int64_t(sizeof *this) - 8 + bytesOfSamples;
    longDataBytes = bytesOfSamples;
    frames = bytesOfSamples / frameBytes;
    const bool isLong = longFormBytes >= InSizes;
    form = isLong ? id("RF64") : id("RIFF");
    sizes = isLong ? id("ds64") : id("JUNK");
    formBytes = isLong ? InSizes : uint32_t(longFormBytes);
    dataBytes = isLong ? InSizes : uint32_t(bytesOfSamples);
}

RecordedFile::RecordedFile(const QString &recording, int64_t start, const QMSoundQuality &quality) :
    CTempFile("_" + recording + "_" + QString::number(start) + ".wav"),
    _isUnsigned(quality.bytes() == 1),
    _header(quality) {}

static void changeSigns(std::byte *samples, int64_t count) {
    for (int64_t i = 0; i < count; i++)
        samples[i] ^= std::byte(0x80);
}

void RecordedFile::append(const void *samples, int64_t bytes) {
    std::vector<std::byte> changed;
    if (_isUnsigned) {
        changed.assign(static_cast<const std::byte *>(samples),
                       static_cast<const std::byte *>(samples) + bytes);
        changeSigns(changed.data(), bytes);
        samples = changed.data();
    }
    Store(samples, int64_t(sizeof _header) + length(), bytes);
    WaveHeader header = _header;
    header.setLength(length() + bytes);
    Store(&header, 0, sizeof header);
    _header = header;
}

void RecordedFile::read(void *to, int64_t position, int64_t bytes) {
    Load(to, int64_t(sizeof _header) + position, bytes);
    if (_isUnsigned)
        changeSigns(static_cast<std::byte *>(to), bytes);
}

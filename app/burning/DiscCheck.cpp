#include "app/burning/DiscCheck.h"

#include "platform/base/Errors.h"

#include <QFile>
#include <QtEndian>
#include <algorithm>
#include <bit>
#include <cstring>

static constexpr int64_t MostShift = 10 * 588;

static uint32_t valueOf(const DiscFrame &frame) { return std::bit_cast<uint32_t>(frame); }

/// Returns the same value for a frame that was read from a disc, with its other byte order.
static uint32_t valueRead(const DiscFrame &frame) {
    const uint32_t value = valueOf(frame);
    return (value & 0xFF00FF) << 8 | (value >> 8 & 0xFF00FF);
}

static bool areEqual(std::span<const DiscFrame> written, std::span<const DiscFrame> read) {
    return std::ranges::equal(written, read, {}, valueOf, valueRead);
}

/// Returns the frames at a position. There are fewer at the end.
static std::span<const DiscFrame> from(std::span<const DiscFrame> read, int64_t place, int64_t frames) {
    const int64_t length = std::ssize(read), start = std::clamp<int64_t>(place, 0, length);
    return read.subspan(size_t(start), size_t(std::clamp<int64_t>(place + frames, start, length) - start));
}

/// Compares a track with the disc. Frames beyond the ends of the disc can't be read, so they aren't compared.
static bool isSame(const WrittenTrack &track, std::span<const DiscFrame> read, int64_t shift) {
    const int64_t start = track.place + shift, length = std::ssize(track.frames);
    const auto there = from(read, start, length);
    const int64_t before = std::clamp<int64_t>(-start, 0, length);
    return std::ssize(there) >= length - MostShift &&
           areEqual(track.frames.subspan(size_t(before), there.size()), there);
}

bool isSameDisc(const std::vector<WrittenTrack> &written, std::span<const DiscFrame> read, int64_t silence) {
    const auto isShiftedBy = [&](int64_t shift) {
        return std::ranges::all_of(written, [&](const auto &track) { return isSame(track, read, shift); });
    };
    for (int64_t distance = 0; distance <= MostShift; distance++)
        for (const int64_t shift : {distance, -distance, silence + distance, silence - distance})
            if (isShiftedBy(shift))
                return true;
    return false;
}

/// Returns the contents of a file, or an empty range if it can't be read.
static std::span<const uchar> contentOf(QFile &file) {
    const uchar *bytes = file.open(QFile::ReadOnly) ? file.map(0, file.size()) : nullptr;
    return {bytes, bytes ? size_t(file.size()) : 0};
}

static std::span<const DiscFrame> framesIn(std::span<const uchar> bytes) {
    return {reinterpret_cast<const DiscFrame *>(bytes.data()), bytes.size() / sizeof(DiscFrame)};
}

/// Returns the samples of a WAV file.
static std::span<const uchar> samplesIn(std::span<const uchar> wave) {
    constexpr size_t Form = 12, Chunk = 8;
    for (size_t at = Form; at + Chunk <= wave.size();) {
        const size_t size = qFromLittleEndian<quint32>(&wave[at + 4]);
        if (memcmp(&wave[at], "data", 4) == 0)
            return wave.subspan(at + Chunk, std::min(size, wave.size() - at - Chunk));
        at += Chunk + size + size % 2;
    }
    return {};
}

platform::Result<bool> isSameDisc(const DiscLayout &layout, const QString &soundFile, const QString &copy) {
    QFile sound(soundFile), disc(copy);
    const auto samples = framesIn(samplesIn(contentOf(sound)));
    const auto read = framesIn(contentOf(disc));
    std::vector<WrittenTrack> written;
    size_t done = 0;
    for (size_t i = 0; i < layout.tracks.size(); i++) {
        const auto frames = size_t(layout.tracks[i].sectors() * DiscLayout::SectorFrames);
        if (done + frames > samples.size())
            return platform::errorWithText(sound.errorString());
        written.push_back({layout.placeOf(i) * DiscLayout::SectorFrames, samples.subspan(done, frames)});
        done += frames;
    }
    return isSameDisc(written, read, layout.firstPauseSectors() * DiscLayout::SectorFrames);
}

#include "app/formats/FileFragment.h"

#include "app/formats/StoredSamples.h"
#include "framework/model/PackedFragment.h"
#include "platform/audio/SampleConversion.h"

#include <QCoreApplication>
#include <algorithm>

using platform::StreamDescription;

static std::atomic<int> openFiles = 0;

SourceFile::SourceFile(const QString &path) : CFile(CFileRec(path), ReadOnly) { openFiles++; }

SourceFile::~SourceFile() { openFiles--; }

bool SourceFile::canStayOpen() { return openFiles < 200; }

/// Reads single samples of a file as integers or floats with this many bits.
static void readSamples(SourceFile &file, const StreamDescription &format, int64_t position, int64_t count,
                        int bits, std::byte *to) {
    constexpr int64_t Most = 16384; // these fit into the processor's cache
    const auto read = [&](std::byte *target, int64_t samples) {
        const int64_t bytes = samples * format.bytesPerFrame;
        if (file.ReadBlock(target, position, bytes) < bytes)
            throw QMStorageError(QCoreApplication::translate("FileFragment", "'%1' could not be read.")
                                     .arg(file.GetFileRec().GetFullName()));
        position += bytes;
    };
    const auto wanted = StreamDescription::interleaved(format.rate, 1, bits);
    if (format == wanted) {
        read(to, count);
    } else {
        std::byte stored[Most * sizeof(double)];
        std::byte *target = to;
        for (int64_t left = count; left > 0; left -= Most) {
            const int64_t some = std::min(Most, left), bytes = some * wanted.bytesPerFrame;
            read(stored, some);
            convertSamples(format, {stored, some * format.bytesPerFrame, 1}, wanted, {target, bytes, 1},
                           some);
            target += bytes;
        }
    }
    if (format.isFloat())
        silenceNonFinite(reinterpret_cast<float *>(to), count);
}

FileFragment::FileFragment(std::shared_ptr<SourceFile> file, const StreamDescription &format,
                           int64_t position, int64_t frames) :
    QMDataFragment({}, frames),
    _format(format),
    _storedBytes(bytesToStore(format)),
    _position(position),
    _place({std::move(file), nullptr}) {}

FileFragment::Place FileFragment::place() const {
    const std::lock_guard lock(_mutex);
    return _place;
}

void FileFragment::setPlace(const Place &place) const {
    const std::lock_guard lock(_mutex);
    _place = place;
}

void FileFragment::read(SourceFile &file, std::byte *to, int64_t first, int64_t count, int bits) const {
    const StreamDescription sample = _format.withChannels(1);
    readSamples(file, sample, _position + first * sample.bytesPerFrame, count, bits, to);
}

void FileFragment::readData(void *to, int64_t offset, int64_t bytes) const {
    const auto [file, kept] = place();
    if (kept)
        kept->readData(to, offset, bytes);
    else
        read(*file, static_cast<std::byte *>(to), offset / 4, bytes / 4, 32);
}

bool FileFragment::readIntegers(void *to, int64_t first, int64_t count, int bytes) const {
    const auto [file, kept] = place();
    if (kept)
        return kept->readIntegers(to, first, count, bytes);
    if (bytes != _storedBytes || bytes == 4)
        return false;
    read(*file, static_cast<std::byte *>(to), first, count, 8 * bytes);
    return true;
}

const QMSummary &FileFragment::summary() const {
    if (const QMSummary *known = _summary)
        return *known;
    const std::lock_guard lock(_work);
    if (!_summary)
        lookThrough();
    return *_summary;
}

void FileFragment::lookThrough() const try {
    constexpr int64_t Most = 1 << 14; // in frames; a multiple of QMSummary::Factor
    const int64_t channels = int64_t(_format.channels);
    std::vector<std::byte> some(size_t(std::min(Most, frames()) * channels * 4));
    QMSummary found;
    for (int64_t at = 0; at < frames(); at += Most) {
        const int64_t count = std::min(Most, frames() - at);
        readData(some.data(), at * channels * 4, count * channels * 4);
        found.append({_format.rate, 4, int(channels)}, some.data(), count);
    }
    _found = std::move(found);
    _summary = &_found;
} catch (const QMStorageError &) {
    _isUnreadable = true;
    throw;
}

int64_t FileFragment::bytesToKeep() const {
    return place().kept ? 0 : frames() * _format.channels * _storedBytes;
}

void FileFragment::keep() const try {
    const std::lock_guard lock(_work);
    const auto [file, kept] = place();
    if (kept)
        return;
    const QMSoundQuality quality(_format.rate, _storedBytes, int(_format.channels));
    const auto copy = PackedFragment::store(quality, frames(), [&](std::byte *to) {
        read(*file, to, 0, frames() * _format.channels, 8 * _storedBytes);
    });
    if (!_summary)
        _summary = &copy->summary();
    setPlace({nullptr, copy});
} catch (const QMStorageError &) {
    summary(); // so that waveforms can still be drawn; the lock is free again
    throw;
}

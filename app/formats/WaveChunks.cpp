#include "app/formats/WaveChunks.h"

#include "framework/base/CFile.h"
#include "platform/base/FourChars.h"

#include <algorithm>

using platform::fourChars;

using Chunk = WaveChunks::Chunk;

namespace {

constexpr int64_t ToTheEnd = 0xFFFFFFFF;
constexpr size_t Most = 10'000; ///< a file with more is no sound, whatever it says
constexpr quint32 Data = fourChars("data");

/// The chunk at a place, or none.
std::optional<Chunk> chunkAt(CFile &file, int64_t position) {
    const int64_t left = file.GetStreamLength() - position - 8;
    if (left < 0)
        return {};
    file.SetMarker(position);
    file.SetNumberType(CStream::BigEndian);
    quint32 id, size;
    file >> id;
    file.SetNumberType(CStream::LittleEndian);
    file >> size;
    if (id == 0)
        return {};
    return Chunk{id, position + 8, size};
}

bool isWaveForm(quint32 id) {
    return id == fourChars("RIFF") || id == fourChars("RF64") || id == fourChars("BW64");
}

/// There is one at that place, as far as can be told.
bool isChunkAt(CFile &file, int64_t position) {
    const std::optional<Chunk> chunk = chunkAt(file, position);
    return chunk && chunk->start + chunk->size <= file.GetStreamLength() + 1 &&
           std::ranges::all_of(platform::lettersOf(chunk->id), [](char c) { return c >= ' ' && c <= '~'; });
}

/// Where the next chunk begins. Some programs forget the byte that makes the length even.
int64_t behind(CFile &file, const Chunk &chunk) {
    const int64_t end = chunk.start + chunk.size;
    const bool isPadded = chunk.size % 2 && (isChunkAt(file, end + 1) || !isChunkAt(file, end));
    return isPadded ? end + 1 : end;
}

/// Chunks follow up to the end of the file.
bool chunksFollow(CFile &file, int64_t position) {
    const int64_t length = file.GetStreamLength();
    for (size_t count = 0; count < Most && position < length; count++) {
        const std::optional<Chunk> chunk = chunkAt(file, position);
        if (!chunk || chunk->start + chunk->size > length)
            return false;
        position = behind(file, *chunk);
    }
    return position >= length;
}

/// Samples can have such a size in a whole file. Programs that can't go back to the head, since they write
/// into a pipe, promise as much as there can be, and some others count the head, too.
bool isNoMeasure(int64_t size, int64_t fileLength) {
    constexpr int64_t Slack = 1 << 16, Halfway = int64_t(1) << 31;
    return (size > Halfway - Slack && size <= Halfway) || (size > ToTheEnd - Slack && size <= ToTheEnd) ||
           size == fileLength || size == fileLength - 8;
}

/// A size has 32 bits, and programs that don't mind let it count from zero again. So it only holds where the
/// samples end before other chunks, or with the file.
int64_t withWholeTurns(CFile &file, const Chunk &data) {
    constexpr int64_t Turn = int64_t(1) << 32;
    const int64_t length = file.GetStreamLength(), left = length - data.start;
    for (Chunk samples = data; samples.size <= left; samples.size += Turn)
        if (chunksFollow(file, behind(file, samples)))
            return samples.size;
    return data.size == 0 || isNoMeasure(data.size, length) ? left : data.size;
}

/// How long the samples really are: files of more than 4 GiB may say so elsewhere, and a program that was
/// stopped while it recorded says nothing.
int64_t sizeOfSamples(CFile &file, const Chunk &data, const std::optional<Chunk> &sizes) {
    if (data.size != ToTheEnd)
        return withWholeTurns(file, data);
    int64_t size = 0;
    if (sizes && sizes->size >= 16) {
        file.SetMarker(sizes->start + 8);
        file >> size;
    }
    return size > 0 ? size : file.GetStreamLength() - data.start;
}

} // namespace

QByteArray contentsOf(CFile &file, const Chunk &chunk) {
    constexpr int64_t LongestTag = 1 << 28; // no ID3 tag can be longer
    file.SetMarker(chunk.start);
    return file.ReadBytes(std::min(chunk.size, LongestTag));
}

std::optional<Chunk> WaveChunks::find(quint32 id) const {
    const auto found = std::ranges::find(chunks, id, &Chunk::id);
    return found == chunks.end() ? std::nullopt : std::optional(*found);
}

std::optional<WaveChunks> WaveChunks::read(CFile &file) {
    WaveChunks all;
    int64_t position = file.GetMarker();
    while (all.chunks.size() < Most) {
        std::optional<Chunk> chunk = chunkAt(file, position);
        if (!chunk)
            break;
        if (!all.form && isWaveForm(chunk->id)) {
            file.SetNumberType(CStream::BigEndian);
            quint32 type;
            file >> type;
            if (type == fourChars("WAVE")) {
                all.form = chunk->id;
                all.formEnd = chunk->start + chunk->size;
                position = chunk->start + 4; // its size may be wrong, but its chunks follow
                continue;
            }
        }
        const int64_t length = file.GetStreamLength(), left = length - chunk->start;
        if (chunk->id == fourChars("ds64") && chunk->size >= 8) {
            file >> all.formEnd;
            all.formEnd += 8;
        }
        if (chunk->id == Data) {
            chunk->size = sizeOfSamples(file, *chunk, all.find(fourChars("ds64")));
            all.missing = isNoMeasure(chunk->size, length) ? 0 : std::max<int64_t>(chunk->size - left, 0);
        }
        chunk->size = std::min(chunk->size, left);
        all.chunks.push_back(*chunk);
        position = behind(file, *chunk);
    }
    if (!all.form)
        return {};
    return all;
}

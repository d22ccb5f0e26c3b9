#include "app/formats/WaveChunks.h"

#include "framework/base/CFile.h"
#include "platform/base/FourChars.h"

#include <algorithm>

using platform::fourChars;

using Chunk = WaveChunks::Chunk;

namespace {

constexpr int64_t ToTheEnd = 0xFFFFFFFF;
constexpr size_t Most = 10'000; ///< files with more chunks are invalid
constexpr quint32 Data = fourChars("data");

/// Returns the chunk at a position, if there is one.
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

/// Returns whether there seems to be a chunk at this position.
bool isChunkAt(CFile &file, int64_t position) {
    const std::optional<Chunk> chunk = chunkAt(file, position);
    return chunk && chunk->start + chunk->size <= file.GetStreamLength() + 1 &&
           std::ranges::all_of(platform::lettersOf(chunk->id), [](char c) { return c >= ' ' && c <= '~'; });
}

/// Returns the position of the next chunk. Some programs leave out the byte after chunks with an odd length.
int64_t behind(CFile &file, const Chunk &chunk) {
    const int64_t end = chunk.start + chunk.size;
    const bool isPadded = chunk.size % 2 && (isChunkAt(file, end + 1) || !isChunkAt(file, end));
    return isPadded ? end + 1 : end;
}

/// Returns whether the rest of the file consists of chunks.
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

/// Returns whether a size of samples can't be trusted. Programs that write into a pipe can't correct the
/// header later, so they write the largest possible size. Some others include the header in the size.
bool isUnreliableSize(int64_t size, int64_t fileLength) {
    constexpr int64_t Slack = 1 << 16, Halfway = int64_t(1) << 31;
    return (size > Halfway - Slack && size <= Halfway) || (size > ToTheEnd - Slack && size <= ToTheEnd) ||
           size == fileLength || size == fileLength - 8;
}

/// Returns the size of samples that are longer than a 32-bit size can tell. The size is right if other chunks
/// or the end of the file follow the samples, so multiples of 4 GiB are tried.
int64_t sizeBeyond32Bits(CFile &file, const Chunk &data) {
    constexpr int64_t Turn = int64_t(1) << 32;
    const int64_t length = file.GetStreamLength(), left = length - data.start;
    for (Chunk samples = data; samples.size <= left; samples.size += Turn)
        if (chunksFollow(file, behind(file, samples)))
            return samples.size;
    return data.size == 0 || isUnreliableSize(data.size, length) ? left : data.size;
}

/// Returns the real size of the samples. Files of more than 4 GiB may have it in another chunk, and if a
/// recording was interrupted, there is none.
int64_t sizeOfSamples(CFile &file, const Chunk &data, const std::optional<Chunk> &sizes) {
    if (data.size != ToTheEnd)
        return sizeBeyond32Bits(file, data);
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
                position = chunk->start + 4; // only the form's size may be wrong, not the chunks in it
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
            all.missing =
                isUnreliableSize(chunk->size, length) ? 0 : std::max<int64_t>(chunk->size - left, 0);
        }
        chunk->size = std::min(chunk->size, left);
        all.chunks.push_back(*chunk);
        position = behind(file, *chunk);
    }
    if (!all.form)
        return {};
    return all;
}

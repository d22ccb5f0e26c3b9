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

int64_t behind(const Chunk &chunk) { return chunk.start + chunk.size + chunk.size % 2; }

/// Chunks follow up to the end of the file.
bool chunksFollow(CFile &file, int64_t position) {
    const int64_t length = file.GetStreamLength();
    for (size_t count = 0; count < Most && position < length; count++) {
        const std::optional<Chunk> chunk = chunkAt(file, position);
        if (!chunk || behind(*chunk) > length + 1)
            return false;
        position = behind(*chunk);
    }
    return position >= length;
}

/// How long the samples really are: RF64 files say so elsewhere, and a program that was stopped while it
/// recorded says nothing.
int64_t sizeOfSamples(CFile &file, const Chunk &data, const std::optional<Chunk> &sizes) {
    if (data.size == ToTheEnd && sizes && sizes->size >= 16) {
        int64_t size;
        file.SetMarker(sizes->start + 8);
        file >> size;
        return size < 0 ? data.size : size;
    }
    if (data.size == 0 && !chunksFollow(file, data.start))
        return file.GetStreamLength() - data.start;
    return data.size == ToTheEnd ? file.GetStreamLength() - data.start : data.size;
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
    bool found = false;
    int64_t position = file.GetMarker();
    while (all.chunks.size() < Most) {
        std::optional<Chunk> chunk = chunkAt(file, position);
        if (!chunk)
            break;
        if (!found && isWaveForm(chunk->id)) {
            file.SetNumberType(CStream::BigEndian);
            quint32 type;
            file >> type;
            if ((found = type == fourChars("WAVE"))) {
                position = chunk->start + 4; // its size may be wrong, but its chunks follow
                continue;
            }
        }
        if (chunk->id == Data)
            chunk->size = sizeOfSamples(file, *chunk, all.find(fourChars("ds64")));
        chunk->size = std::min(chunk->size, file.GetStreamLength() - chunk->start);
        all.chunks.push_back(*chunk);
        position = behind(*chunk);
    }
    if (!found)
        return {};
    return all;
}

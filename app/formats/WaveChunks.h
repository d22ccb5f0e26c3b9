#pragma once

#include <QByteArray>
#include <optional>
#include <vector>

class CFile;

/// The structure of a WAV file.
struct WaveChunks {
    struct Chunk {
        quint32 id;
        int64_t start, size; ///< of the contents, all of which exist
    };
    quint32 form = 0; ///< "RIFF", or one of its successors "RF64" and "BW64"
    /// According to the file; programs that stop reading there miss the chunks that follow.
    int64_t formEnd = 0;
    std::vector<Chunk> chunks; ///< in the order of the file, including those behind the form
    int64_t missing = 0;       ///< the number of missing bytes if the file was cut off within the samples

    /// Returns the first chunk with this ID.
    std::optional<Chunk> find(quint32 id) const;

    /// Reads the structure, from the file's marker on. Returns nullopt if it isn't a WAV file.
    static std::optional<WaveChunks> read(CFile &file);
};

/// Returns the contents of a chunk. Use it for all chunks except the samples.
QByteArray contentsOf(CFile &file, const WaveChunks::Chunk &chunk);

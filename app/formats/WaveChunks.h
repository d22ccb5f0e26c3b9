#pragma once

#include <QByteArray>
#include <optional>
#include <vector>

class CFile;

/// What a WAV file consists of.
struct WaveChunks {
    struct Chunk {
        quint32 id;
        int64_t start, size; ///< of its contents; all of them are there
    };
    quint32 form = 0;          ///< "RIFF" or one of its successors, "RF64" and "BW64"
    int64_t formEnd = 0;       ///< as it says itself; programs that read no further miss what follows
    std::vector<Chunk> chunks; ///< in their order, with those that follow the form
    int64_t missing = 0;       ///< bytes of the samples, when the end of the file has gone

    /// The first one.
    std::optional<Chunk> find(quint32 id) const;

    /// From the marker on. None: there is no WAV file.
    static std::optional<WaveChunks> read(CFile &file);
};

/// For all but samples.
QByteArray contentsOf(CFile &file, const WaveChunks::Chunk &chunk);

#pragma once

#include "framework/formats/MetadataKeys.h"

#include <QByteArray>
#include <QVariantMap>
#include <optional>
#include <vector>

class CStream;

/// The purpose of a chunk, which determines what happens to it when the file is saved.
enum class ChunkRole {
    Layout,  ///< depends on the layout of the file: always written anew
    Tags,    ///< contains the same as the metadata: always written anew
    Markers, ///< kept until a marker changes
    Sound,   ///< valid only for these samples: kept until the sound is edited
    Other    ///< always kept
};

/// Returns the name of a chunk in capitals, because some programs write it in small letters.
quint32 inCapitals(quint32 id);
/// Returns the role of a chunk in a WAV file. For a "LIST", it depends on the type of the list.
ChunkRole roleOfWaveChunk(quint32 id, quint32 listType);

/// A chunk that another program wrote into a file. The metadata keeps it, and it is written again when the
/// file is saved after an edit.
struct KeptChunk {
    quint32 id;
    /// If null, the chunk gets the current text of the metadata key to which it corresponds.
    QByteArray content;
};
using KeptChunks = std::vector<KeptChunk>;

// The keys of the metadata that store chunks.
constexpr char KeptWaveChunks[] = "QMWaveChunks";
constexpr char KeptWaveInfo[] = "QMWaveInfo"; ///< the entries of the file's list of tags
constexpr char KeptAiffChunks[] = "QMAiffChunks";

/// A key of the metadata: the texts that the file had in its tags when it was read.
constexpr char TextsOfFile[] = "QMTextsOfFile";
/// Stores them. Readers call this last, so that chunks can follow the tags that they repeat.
void noteTexts(QVariantMap &metadata);
/// Replaces the texts in a chunk of a WAV file that repeat tags which have changed since.
void updateTexts(KeptChunk &chunk, const QVariantMap &metadata);

/// The limit for all kept chunks of a file together.
constexpr int64_t MostKeptBytes = 16 << 20;

KeptChunks keptChunks(const QVariantMap &metadata, const char *key);
void keepChunks(const KeptChunks &chunks, QVariantMap &metadata, const char *key);

void writeChunk(CStream &file, const KeptChunk &chunk);

/// Returns the kept chunks of a WAV file, updated for a file with that rate: with the current time reference,
/// and with the loudness only if the sound hasn't changed (SameSound.h).
KeptChunks keptChunksNow(const QVariantMap &metadata, double rate);
/// Returns the time reference of a "bext" chunk, in frames after midnight.
quint64 timeReference(const QByteArray &bext);

#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <optional>
#include <vector>

class CStream;

/// What a chunk of a file is for, and so, what becomes of it when the file is saved.
enum class ChunkRole {
    Layout,  ///< depends on where all lies: always written anew
    Tags,    ///< says what metadata says: always written anew
    Markers, ///< stays until a marker changes
    Sound,   ///< holds for just these samples: stays until the sound is edited
    Other    ///< always stays
};

/// Some programs write names of chunks in small letters.
quint32 inCapitals(quint32 id);
/// In a WAV file. Of a "LIST" its type matters, too.
ChunkRole roleOfWaveChunk(quint32 id, quint32 listType);

/// A chunk that another program put into a file. Metadata keeps it, so that the file gets it again when it is
/// written anew after an edit.
struct KeptChunk {
    quint32 id;
    /// Null: the text of the key that the chunk stands for, whatever that is when it is written.
    QByteArray content;
};
using KeptChunks = std::vector<KeptChunk>;

// Where metadata has them: chunks of other programs, and those whose text is that of a key.
constexpr char KeptWaveChunks[] = "QMWaveChunks";
constexpr char KeptWaveInfo[] = "QMWaveInfo"; ///< the entries of its list of tags
constexpr char KeptAiffChunks[] = "QMAiffChunks";
/// When the sound began, in seconds after midnight. It moves with edits at the start.
constexpr char TimeReferenceKey[] = "QMTimeReference";

/// In metadata: the titles and the like that a file had beside its chunks, by their keys.
constexpr char TextsOfFile[] = "QMTextsOfFile";
/// Called by readers at the end, so that chunks can follow the texts that they repeat.
void noteTexts(QVariantMap &metadata);
/// Has a chunk of a WAV file that repeats a text of the file say what the metadata says now.
void updateTexts(KeptChunk &chunk, const QVariantMap &metadata);

/// What a file may have of them in all.
constexpr int64_t MostKeptBytes = 16 << 20;

KeptChunks keptChunks(const QVariantMap &metadata, const char *key);
void keepChunks(const KeptChunks &chunks, QVariantMap &metadata, const char *key);

void writeChunk(CStream &file, const KeptChunk &chunk);

/// Those of a WAV file, as they have to be now in one with that rate: they say when the sound begins, and how
/// loud it is only where it is the same as before (SameSound.h).
KeptChunks keptChunksNow(const QVariantMap &metadata, double rate);
/// Frames after midnight.
quint64 timeReference(const QByteArray &bext);

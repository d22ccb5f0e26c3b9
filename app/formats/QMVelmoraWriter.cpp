/*
 * Writes documents as nested chunks, either from complete tracks with writeNewFile(), or from
 * blocks between startWriteData() and endWriteData(). startTrack() must precede the samples, since
 * it sets `_quality`, the format in which they arrive, and `_stored`, their format in the file.
 * writeBlock() converts between the two and checks that nothing is lost. If something is,
 * writeTrack() goes back and writes the track again with all bits. endWrite() adds the document's
 * metadata and closes the file.
 */
#include "app/formats/QMVelmoraWriter.h"

#include "app/formats/QMVelmoraFormat.h"
#include "framework/base/CFile.h"
#include "framework/formats/ArchivedImage.h"
#include "framework/formats/KeptChunks.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskSplitter.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "framework/sources/QMConcatenateSources.h"
#include "framework/sources/QMEffectUnit.h"
#include "platform/audio/SampleConversion.h"
#include "platform/base/Errors.h"
#include "platform/base/FourChars.h"
#include "platform/events/Threads.h"

#include <algorithm>
#include <atomic>

using platform::archivedValue;
using platform::fourChars;
using platform::Result;

static constexpr int64_t BlockBytes = 4 << 20;
static constexpr int64_t FramesAtOnce = 1 << 14;

QMVelmoraWriter::QMVelmoraWriter() = default;

QMVelmoraWriter::~QMVelmoraWriter() = default;

Result<> QMVelmoraWriter::result() { return resultOf(*_file); }

Result<> QMVelmoraWriter::startWriteFile(const QString &path, const QVariantMap &metadata) {
    _metadata = metadata;
    _metadata.remove(key::Film);
    const platform::FileType type = {QMVelmoraFormat::Type, fourChars("VLPR")};
    _file = std::make_unique<CFile>(CFileRec(path, type), CFile::ReadWrite);
    _file->SetChunkType(CStream::WideSizes);
    // This chunk stays open until endWrite(), so that all others end up inside it.
    _file->StartWriteChunk(fourChars("velm"));
    return result();
}

Result<> QMVelmoraWriter::writeNewFile(const Tracks &tracks, const QString &path, const QVariantMap &metadata,
                                       QMProcessing &task) {
    if (Result<> started = startWriteFile(path, metadata); !started)
        return started;
    std::vector<double> lengths;
    int64_t bytes = 0;
    for (const auto &track : tracks) {
        // The added 1 keeps the weight of an empty track above zero.
        lengths.push_back(double(track->sound()->length() + 1));
        // Estimates the samples alone, at the shown depth. 1000 stereo frames count as 6000 bytes
        // with 24 bits, though they take 8000 if the track has to be stored as floats.
        bytes += framesOf(*track)->approximateFrames() * asShown(track->sound()->quality()).sample();
    }
    _file->ExpectData(bytes);
    if (Result<> fits = result(); !fits)
        return fits;
    QMTaskSplitter splitter(task, lengths);
    for (const auto &track : tracks) {
        if (Result<> written = writeTrack(*track, splitter); !written)
            return written;
        splitter.startNextTask();
    }
    return endWrite();
}

/// Returns the frames to be written, normally those of the clips only. The user can have gaps written as
/// silence, for programs that don't know them.
std::shared_ptr<QMAudioSource> QMVelmoraWriter::framesOf(const QMTrack &track) const {
    if (writesGaps())
        return QMSoundReader::readSound(track.sound());
    std::vector<std::shared_ptr<QMAudioSource>> clips;
    for (const QMClip &clip : track.content().clips())
        clips.push_back(QMSoundReader::readSound(track.sound(), {clip.start, clip.end}));
    // The reader restores the gaps from the list in the track's metadata. Clips from 0 to 100 and
    // from 150 to 200 are stored as 150 frames.
    return std::make_shared<QMConcatenateSources>(clips);
}

bool QMVelmoraWriter::writesGaps() const {
    return _metadata["QMVelmoraProSettings"].toMap()["compatible"].toBool();
}

/// Returns the quality with the bytes per sample that the document shows, if the samples are floats.
QMSoundQuality QMVelmoraWriter::asShown(QMSoundQuality quality) const {
    // A missing depth reads as 0 and changes nothing. Bits are rounded up to whole bytes, so 20
    // bits take 3, and the minimum keeps samples from growing.
    if (const int bits = _metadata[key::BitDepth].toInt(); quality.format().isFloat() && bits >= 8)
        quality.setBytes(std::min(quality.bytes(), (bits + 7) / 8));
    return quality;
}

/// Writes a track with the depth that the document shows or, if that would change a sample, with all its
/// bits.
Result<> QMVelmoraWriter::writeTrack(const QMTrack &track, QMProcessing &task) {
    const QMSoundQuality quality = track.sound()->quality();
    const int64_t start = _file->GetMarker();
    Result<> written = writeTrack(track, asShown(quality), task);
    // A lossy conversion also arrives as an error from writeBlock(). The flag tells it from errors
    // of the file, which go to the caller.
    if (!_losesSamples)
        return written;
    // The interrupted attempt has left the chunks 'data' and 'trck' open. They must be closed
    // before the marker goes back.
    if (written = endWriteData(); !written)
        return written;
    _file->SetMarker(start);
    // Larger samples follow the same facts, so this covers all that the first attempt wrote. With
    // equal qualities nothing is converted, and nothing can be lost again.
    return writeTrack(track, quality, task);
}

Result<> QMVelmoraWriter::writeTrack(const QMTrack &track, const QMSoundQuality &stored, QMProcessing &task) {
    startTrack(track.sound()->quality(), stored, track.offset());
    // As the facts precede the samples, a file that is cut off within the samples still has them.
    if (Result<> written = writeFacts(track); !written)
        return written;

    if (!writesGaps()) {
        _file->StartWriteChunk(fourChars("gapc"));
        *_file << qint16(1);
        _file->FinishWriteChunk();
    }
    _file->StartWriteChunk(fourChars("data"));
    if (Result<> written = writeBlocks(*framesOf(track), BlockBytes, task); !written)
        return written;
    return endWriteData();
}

static Result<QByteArray> archiveOf(const std::vector<std::shared_ptr<QMEffectUnit>> &effects) {
    QVariantList values;
    for (const auto &effect : effects)
        values.push_back(archivedValue(effect));
    return platform::writeArchive(values);
}

Result<> QMVelmoraWriter::writeEffects(const QMTrack &track, const QByteArray &kept) {
    const Result<QByteArray> now = archiveOf(track.effects());
    if (!now)
        return now.error();
    // The kept archive is read and archived anew, so that both sides of the comparison were
    // encoded in the same way. Comparing the kept bytes directly could show a difference where no
    // effect has changed.
    const Result<QByteArray> before = archiveOf(QMVelmoraFormat::effectsFromArchive(kept));
    const bool isSame = !kept.isEmpty() && before && *before == *now;
    writeChunk(fourChars("effs"), isSame ? kept : *now);
    return result();
}

Result<> QMVelmoraWriter::writeFacts(const QMTrack &track) {
    QVariantMap metadata = track.metadata()->objects();
    // Taken out so that 'mdat' doesn't store the effects a second time. The map is a copy, so the
    // track itself keeps the entry for the next time it is written.
    const QByteArray keptEffects = metadata.take(QMVelmoraFormat::KeptEffects).toByteArray();
    writeKeptChunks(metadata);
    if (Result<> written = writeEffects(track, keptEffects); !written)
        return written;
    QVariantList envelopes;
    for (const auto &envelope : track.envelopes())
        envelopes.push_back(archivedValue(envelope));

    // The reader falls back on this single list if it gets nothing from 'envs'.
    if (Result<> written = writeArchive(fourChars("vols"), archivedValue(track.volumes())); !written)
        return written;
    if (Result<> written = writeArchive(fourChars("envs"), envelopes); !written)
        return written;
    return writeArchive(fourChars("mdat"), metadata);
}

Result<> QMVelmoraWriter::writeArchive(uint32_t chunk, const QVariant &value) {
    const Result<QByteArray> archive = platform::writeArchive(value, archivedImage);
    if (!archive)
        return archive.error();
    writeChunk(chunk, *archive);
    return result();
}

void QMVelmoraWriter::writeChunk(uint32_t chunk, const QByteArray &content) {
    _file->StartWriteChunk(chunk);
    _file->WriteData(content.constData(), content.size());
    _file->FinishWriteChunk();
}

/// Writes the kept chunks, and removes them from the metadata.
void QMVelmoraWriter::writeKeptChunks(QVariantMap &metadata) {
    for (const auto &[id, content] : keptChunks(metadata, QMVelmoraFormat::KeptChunks))
        writeChunk(id, content);
    metadata.remove(QMVelmoraFormat::KeptChunks);
}

void QMVelmoraWriter::startTrack(const QMSoundQuality &quality, const QMSoundQuality &stored,
                                 int64_t offset) {
    _quality = quality;
    _stored = stored;
    // A loss left over from the previous track could otherwise cause this one to be written twice.
    _losesSamples = false;
    // writeBlock() compares only the number of frames, so buffers made for another format must not
    // remain.
    _converted = {};

    _file->StartWriteChunk(fourChars("trck"));
    _file->StartWriteChunk(fourChars("form"));
    *_file << float(quality.rate()) << qint16(quality.channels()) << qint16(_stored.bytes());
    _file->FinishWriteChunk();
    _file->StartWriteChunk(fourChars("offs"));
    *_file << offset;
    _file->FinishWriteChunk();
    _file->StartWriteChunk(fourChars("endn"));
    *_file << qint32(1);
    _file->FinishWriteChunk();
}

Result<> QMVelmoraWriter::startWriteData(int64_t, const QMSoundQuality &quality, int64_t &) {
    // With the same quality twice, writeBlock() stores the blocks as they come.
    startTrack(quality, quality, 0);
    _file->StartWriteChunk(fourChars("data"));
    return result();
}

Result<> QMVelmoraWriter::writeBlock(const void *samples, int64_t bytes) {
    if (_stored == _quality) {
        _file->WriteData(samples, bytes);
        return result();
    }
    const int64_t frames = bytes / _quality.sample();
    if (_converted.frames() < frames) {
        _converted = platform::AudioBlock(_stored.format(), frames);
        _restored = platform::AudioBlock(_quality.format(), frames);
    }
    // The qualities differ only if asShown() has reduced floats, so these samples are floats.
    const auto *floats = static_cast<const float *>(samples);
    const platform::AudioBuffers from(const_cast<float *>(floats), bytes, _quality.channels());
    std::atomic<bool> losesSamples = false;
    // The count is rounded up: 40,000 frames make two pieces of 16,384 and one of 7,232. Each
    // piece has its own range of the buffers.
    platform::parallel(int((frames + FramesAtOnce - 1) / FramesAtOnce), [&](int piece) {
        const int64_t start = piece * FramesAtOnce, count = std::min(FramesAtOnce, frames - start);
        const auto stored = _converted.buffers().after(start * _stored.sample());
        const auto restored = _restored.buffers().after(start * _quality.sample());
        convertSamples(_quality.format(), from.after(start * _quality.sample()), _stored.format(), stored,
                       count);
        // Converting back shows whether the stored samples still give exactly the same floats. NaN
        // never equals itself, so it counts as a loss and the track keeps its floats.
        convertSamples(_stored.format(), stored, _quality.format(), restored, count);
        const int64_t first = start * _quality.channels();
        if (!std::equal(floats + first, floats + first + count * _quality.channels(),
                        restored.samples<float>(0)))
            losesSamples = true;
    });
    // Nothing of a lossy block is written. The error only serves to stop the track early.
    if ((_losesSamples = losesSamples))
        return platform::errorWithCode(ERANGE);
    _file->WriteData(_converted.buffers()[0].data, frames * _stored.sample());
    return result();
}

Result<> QMVelmoraWriter::endWriteData() {
    _file->FinishWriteChunk();
    _file->FinishWriteChunk();
    return result();
}

Result<> QMVelmoraWriter::endWrite() {
    // This must come before the archive is made, because it also removes the kept chunks from the
    // metadata, which would otherwise contain them as well.
    writeKeptChunks(_metadata);
    if (Result<> written = writeArchive(fourChars("mdat"), _metadata); !written)
        return written;
    _file->FinishWriteChunk();
    _file->CloseFile();
    return result();
}

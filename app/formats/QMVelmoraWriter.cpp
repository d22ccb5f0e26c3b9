#include "app/formats/QMVelmoraWriter.h"

#include "app/formats/QMVelmoraFormat.h"
#include "framework/base/ArchivedImage.h"
#include "framework/base/CFile.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskSplitter.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "framework/sources/QMConcatenateSources.h"
#include "framework/sources/QMEffectUnit.h"
#include "platform/audio/SampleConversion.h"
#include "platform/base/FourChars.h"

#include <algorithm>

using platform::archivedValue;
using platform::fourChars;
using platform::Result;

static constexpr int64_t BlockBytes = 4 << 20;

QMVelmoraWriter::QMVelmoraWriter() = default;

QMVelmoraWriter::~QMVelmoraWriter() = default;

Result<> QMVelmoraWriter::result() { return resultOf(*_file); }

Result<> QMVelmoraWriter::startWriteFile(const QString &path, const QVariantMap &metadata) {
    _metadata = metadata;
    _metadata.remove("QMQuickTimeMovie");
    const platform::FileType type = {QMVelmoraFormat::Type, fourChars("VLPR")};
    _file = std::make_unique<CFile>(CFileRec(path, type), CFile::ReadWrite);
    _file->SetChunkType(CStream::WideSizes);
    _file->StartWriteChunk(fourChars("velm"));
    return result();
}

Result<> QMVelmoraWriter::writeNewFile(const Tracks &tracks, const QString &path, const QVariantMap &metadata,
                                       QMProcessing &task) {
    if (Result<> started = startWriteFile(path, metadata); !started)
        return started;
    std::vector<double> lengths;
    for (const auto &track : tracks)
        lengths.push_back(double(track->sound()->length() + 1));
    QMTaskSplitter splitter(task, lengths);
    for (const auto &track : tracks) {
        if (Result<> written = writeTrack(*track, splitter); !written)
            return written;
        splitter.startNextTask();
    }
    return endWrite();
}

/// The frames of a track, from clip to clip.
static std::shared_ptr<QMAudioSource> readClips(const QMTrack &track) {
    std::vector<std::shared_ptr<QMAudioSource>> clips;
    for (const QMClip &clip : track.content().clips())
        clips.push_back(QMSoundReader::readSound(track.sound(), {clip.start, clip.end}));
    return std::make_shared<QMConcatenateSources>(clips);
}

Result<> QMVelmoraWriter::writeTrack(const QMTrack &track, QMProcessing &task) {
    startTrack(track.sound()->quality(), track.offset());
    if (Result<> written = writeFacts(track); !written)
        return written;

    // For programs that don't know gaps the user can have them written as silence.
    std::shared_ptr<QMAudioSource> frames = QMSoundReader::readSound(track.sound());
    if (!_metadata["QMVelmoraProSettings"].toMap()["compatible"].toBool()) {
        _file->StartWriteChunk(fourChars("gapc"));
        *_file << qint16(1);
        _file->FinishWriteChunk();
        frames = readClips(track);
    }
    _file->StartWriteChunk(fourChars("data"));
    if (Result<> written = writeBlocks(*frames, BlockBytes, task); !written)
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
    const Result<QByteArray> before = archiveOf(QMVelmoraFormat::effectsFromArchive(kept));
    const bool isSame = !kept.isEmpty() && before && *before == *now;
    writeChunk(fourChars("effs"), isSame ? kept : *now);
    return result();
}

Result<> QMVelmoraWriter::writeFacts(const QMTrack &track) {
    QVariantMap metadata = track.metadata()->objects();
    const QByteArray keptEffects = metadata.take(QMVelmoraFormat::KeptEffects).toByteArray();
    if (Result<> written = writeEffects(track, keptEffects); !written)
        return written;
    QVariantList envelopes;
    for (const auto &envelope : track.envelopes())
        envelopes.push_back(archivedValue(envelope));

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

void QMVelmoraWriter::startTrack(const QMSoundQuality &quality, int64_t offset) {
    _quality = _stored = quality;
    if (const int bits = _metadata["QMBitdepth"].toInt(); bits >= 8)
        _stored.setBytes(std::min(quality.bytes(), (bits + 7) / 8));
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
    startTrack(quality, 0);
    _file->StartWriteChunk(fourChars("data"));
    return result();
}

Result<> QMVelmoraWriter::writeBlock(const void *samples, int64_t bytes) {
    if (_stored == _quality) {
        _file->WriteData(samples, bytes);
        return result();
    }
    const int64_t frames = bytes / _quality.sample();
    if (_converted.frames() < frames)
        _converted = platform::AudioBlock(_stored.format(), frames);
    const platform::AudioBuffers from(const_cast<void *>(samples), bytes, _quality.channels());
    platform::convertSamples(_quality.format(), from, _stored.format(), _converted.buffers(), frames);
    _file->WriteData(_converted.buffers()[0].data, frames * _stored.sample());
    return result();
}

Result<> QMVelmoraWriter::endWriteData() {
    _file->FinishWriteChunk();
    _file->FinishWriteChunk();
    return result();
}

Result<> QMVelmoraWriter::endWrite() {
    if (Result<> written = writeArchive(fourChars("mdat"), _metadata); !written)
        return written;
    _file->FinishWriteChunk();
    _file->CloseFile();
    return result();
}

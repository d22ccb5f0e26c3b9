#include "app/formats/QMWaveWriter.h"

#include "app/formats/QMWaveFormat.h"
#include "app/formats/SampleDecoder.h"
#include "app/formats/WaveChunks.h"
#include "app/formats/WaveTags.h"
#include "framework/formats/Cid3Header.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/model/QMSoundQuality.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "platform/base/FourChars.h"

#include <algorithm>
#include <cerrno>
#include <cmath>

using platform::fourChars;
using platform::Result;
using platform::StreamDescription;

static constexpr int64_t LongestWave = int64_t(1) << 32;
static constexpr quint32 InSizesChunk = 0xFFFFFFFF;

Result<> QMWaveWriter::startWriteFile(const QString &path, const QVariantMap &metadata) {
    return openFile(path, QMWaveFormat(), metadata);
}

Result<> QMWaveWriter::startWriteData(int64_t frames, const QMSoundQuality &quality, int64_t &) {
    if (Result<> started = startConversion(frames, quality, false); !started)
        return started;
    startForm();
    const bool extensible = quality.channels() > 2;
    writeFormat(extensible);
    if (extensible) {
        file().StartWriteChunk(fourChars("fact"));
        _framesChunk = file().GetMarker();
        file() << quint32(0);
        file().FinishWriteChunk();
    }
    if (savesTags())
        writeKeptWaveChunks(file(), metadata(), fileFormat().rate);
    writeWaveMarkers(file(), markers());
    startSamples();
    expectFrames(frames);
    return fileResult();
}

void QMWaveWriter::startForm() {
    file().SetNumberType(CStream::LittleEndian);
    file().SetChunkType(CStream::LittleEndianSizes);
    file().SetStringType(CStream::PaddedString);
    file().StartWriteChunk(fourChars("RIFF"));
    file().WriteData("WAVE", 4);

    _sizesChunk = file().GetMarker();
    file().StartWriteChunk(fourChars("JUNK"));
    file().WriteData(QByteArray(28, '\0').constData(), 28);
    file().FinishWriteChunk();
}

void QMWaveWriter::startSamples() {
    if (savesTags())
        writeWaveInfo(file(), metadata());
    file().StartWriteChunk(fourChars("data"));
    _samplesStart = file().GetMarker();
}

void QMWaveWriter::writeFormat(bool extensible) {
    const StreamDescription &format = fileFormat();
    const quint16 tag = format.formatId == SampleDecoder::ALaw    ? 6
                        : format.formatId == SampleDecoder::MuLaw ? 7
                        : format.isFloat()                        ? 3
                                                                  : 1;
    const auto rate = quint32(std::lround(format.rate));
    const auto bits = quint16(format.bitsPerChannel);
    file().StartWriteChunk(fourChars("fmt "));
    file() << quint16(extensible ? 0xFFFE : tag) << quint16(format.channels) << rate
           << rate * format.bytesPerFrame << quint16(format.bytesPerFrame) << bits;
    if (extensible) {
        file() << quint16(22) << bits << speakers() << tag;
        file().WriteData("\x00\x00\x00\x00\x10\x00\x80\x00\x00\xAA\x00\x38\x9B\x71", 14);
    }
    file().FinishWriteChunk();
}

Result<> QMWaveWriter::endWriteData() {
    if (Result<> finished = finishConversion(); !finished)
        return finished;
    const int64_t bytes = file().GetMarker() - _samplesStart;
    return finishForm(bytes / fileFormat().bytesPerFrame, fourChars("RIFF"));
}

Result<> QMWaveWriter::copySamples(const QString &path, bool keepsMarkers, QMProcessing &task) {
    CFile from(CFileRec(path), CFile::ReadOnly);
    Cid3Header().ParseFromStream(from); // skips a tag at the beginning
    const std::optional<WaveChunks> chunks = WaveChunks::read(from);
    const auto find = [&](quint32 id) { return chunks ? chunks->find(id) : std::nullopt; };
    const auto format = find(fourChars("fmt ")), samples = find(fourChars("data"));
    if (!format || !samples)
        return platform::errorWithCode(EINVAL);
    quint32 bytesPerSecond;
    quint16 frameBytes;
    from.SetNumberType(CStream::LittleEndian);
    from.SetMarker(format->start + 8);
    from >> bytesPerSecond >> frameBytes;
    makeTag(false, double(samples->size) / std::max<quint32>(bytesPerSecond, 1), keepsMarkers);
    startForm();
    for (const WaveChunks::Chunk &chunk : chunks->chunks) {
        const ChunkRole role = roleOf(from, chunk);
        if (role == ChunkRole::Layout || role == ChunkRole::Tags ||
            (role == ChunkRole::Markers && !keepsMarkers))
            continue;
        if (role == ChunkRole::Other && chunk.size <= MostKeptBytes) {
            KeptChunk kept = {chunk.id, contentsOf(from, chunk)};
            updateTexts(kept, metadata());
            writeChunk(file(), kept);
        } else if (Result<> copied = copyChunk(chunk.id, from, chunk.start, chunk.size); !copied) {
            return copied;
        }
    }
    if (!keepsMarkers)
        writeWaveMarkers(file(), markers());
    startSamples();
    from.SetMarker(samples->start);
    if (Result<> copied =
            copyBytes(from, samples->size, file(), [&](double done) { return task.progressTask(done); });
        !copied)
        return copied;
    return finishForm(samples->size / std::max<quint16>(frameBytes, 1),
                      find(fourChars("ds64")) ? chunks->form : fourChars("RIFF"));
}

uint32_t QMWaveWriter::tagInForm() const { return metadata()[TagInForm].toUInt(); }

/// Puts the tag before an empty "data" chunk, because some programs take everything behind that chunk for
/// samples.
void QMWaveWriter::putTagBeforeSamples() {
    file().SetMarker(_samplesStart - 8);
    writeTag(tagInForm() ? tagInForm() : fourChars("ID3 "));
    file().StartWriteChunk(fourChars("data"));
    _samplesStart = file().GetMarker();
    file().FinishWriteChunk();
}

Result<> QMWaveWriter::finishForm(int64_t frames, quint32 form) {
    const int64_t dataBytes = file().GetMarker() - _samplesStart;
    file().FinishWriteChunk();
    if (dataBytes == 0)
        putTagBeforeSamples();
    else if (tagInForm())
        writeTag(tagInForm());
    const int64_t formEnd = file().GetMarker();
    file().FinishWriteChunk();
    const bool isLong = form != fourChars("RIFF") || formEnd >= LongestWave;
    // The sizes are corrected below.
    if (const int code = file().LastError(); code && !(isLong && code == EFBIG))
        return platform::errorWithCode(code);
    if (isLong)
        writeLongSizes(form == fourChars("BW64") ? "BW64" : "RF64", formEnd, dataBytes, frames);
    writeFrames(frames, isLong);
    file().SetMarker(formEnd);
    if (dataBytes > 0 && !tagInForm())
        writeTag();
    return fileResult();
}

void QMWaveWriter::writeLengths(int64_t end) {
    const int64_t bytes = end - _samplesStart;
    const bool isLong = end >= LongestWave;
    if (isLong) {
        writeLongSizes("RF64", end, bytes, bytes / fileFormat().bytesPerFrame);
    } else {
        file().SetMarker(4);
        file() << quint32(end - 8);
        file().SetMarker(_samplesStart - 4);
        file() << quint32(bytes);
    }
    writeFrames(bytes / fileFormat().bytesPerFrame, isLong);
}

void QMWaveWriter::writeFrames(int64_t frames, bool isLong) {
    if (!_framesChunk)
        return;
    file().SetMarker(_framesChunk);
    file() << (isLong ? InSizesChunk : quint32(frames));
}

/// Writes the long sizes into the chunk that was reserved for them.
void QMWaveWriter::writeLongSizes(const char *form, int64_t formEnd, int64_t dataBytes, int64_t frames) {
    file().SetMarker(0);
    file().WriteData(form, 4);
    file() << InSizesChunk;
    file().SetMarker(_samplesStart - 4);
    file() << InSizesChunk;
    file().SetMarker(_sizesChunk);
    file().WriteData("ds64", 4);
    file() << quint32(28) << formEnd - 8 << dataBytes << frames;
}

#include "app/formats/QMWaveWriter.h"

#include "app/formats/QMWaveFormat.h"
#include "app/formats/SampleDecoder.h"
#include "app/formats/WaveChunks.h"
#include "app/formats/WaveTags.h"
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

/// Not copied from other files: tags, and what depends on where all lies.
static bool isWrittenAnew(quint32 id) {
    return isWaveTag(id) || id == fourChars("data") || id == fourChars("ds64") || id == fourChars("JUNK");
}

Result<> QMWaveWriter::startWriteFile(const QString &path, const QVariantMap &metadata) {
    return openFile(path, QMWaveFormat(), metadata);
}

Result<> QMWaveWriter::startWriteData(int64_t frames, const QMSoundQuality &quality, int64_t &) {
    if (Result<> started = startConversion(quality, false); !started)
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
    writeWaveMarkers(file(), markers());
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
    return finishForm(bytes / fileFormat().bytesPerFrame, false);
}

Result<> QMWaveWriter::copySamples(const QString &path, QMProcessing &task) {
    CFile from(CFileRec(path), CFile::ReadOnly);
    const std::optional<WaveChunks> chunks = WaveChunks::read(from);
    const auto find = [&](quint32 id) { return chunks ? chunks->find(id) : std::nullopt; };
    const auto format = find(fourChars("fmt ")), samples = find(fourChars("data"));
    if (!format || !samples)
        return platform::errorWithCode(EINVAL);
    startForm();
    for (const WaveChunks::Chunk &chunk : chunks->chunks)
        if (!isWrittenAnew(chunk.id))
            if (Result<> copied = copyChunk(chunk.id, from, chunk.start, chunk.size); !copied)
                return copied;
    startSamples();
    from.SetMarker(samples->start);
    if (Result<> copied =
            copyBytes(from, samples->size, file(), [&](double done) { return task.progressTask(done); });
        !copied)
        return copied;
    quint16 frameBytes;
    from.SetNumberType(CStream::LittleEndian);
    from.SetMarker(format->start + 12);
    from >> frameBytes;
    return finishForm(samples->size / std::max<quint16>(frameBytes, 1), find(fourChars("ds64")).has_value());
}

Result<> QMWaveWriter::finishForm(int64_t frames, bool hasLongSizes) {
    const int64_t dataBytes = file().GetMarker() - _samplesStart;
    file().FinishWriteChunk();
    const int64_t formEnd = file().GetMarker();
    file().FinishWriteChunk();
    const bool isLong = hasLongSizes || formEnd >= LongestWave;
    if (const int code = file().LastError(); code && !(isLong && code == EFBIG)) // the sizes, mended below
        return platform::errorWithCode(code);
    if (isLong)
        makeRf64(formEnd, dataBytes, frames);
    if (_framesChunk) {
        file().SetMarker(_framesChunk);
        file() << (isLong ? InSizesChunk : quint32(frames));
    }
    file().SetMarker(formEnd);
    writeTag();
    return fileResult();
}

/// The long sizes take the place of the chunk that was kept free for them.
void QMWaveWriter::makeRf64(int64_t formEnd, int64_t dataBytes, int64_t frames) {
    file().SetMarker(0);
    file().WriteData("RF64", 4);
    file() << InSizesChunk;
    file().SetMarker(_samplesStart - 4);
    file() << InSizesChunk;
    file().SetMarker(_sizesChunk);
    file().WriteData("ds64", 4);
    file() << quint32(28) << formEnd - 8 << dataBytes << frames;
}

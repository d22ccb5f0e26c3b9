#include "app/formats/QMAIFFWriter.h"

#include "app/formats/AIFFTags.h"
#include "app/formats/ExtendedNumber.h"
#include "app/formats/QMAIFFFormat.h"
#include "app/formats/SampleDecoder.h"
#include "framework/formats/Cid3Header.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/model/QMSoundQuality.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"

#include <algorithm>
#include <cerrno>

using platform::fourChars;
using platform::Result;
using platform::StreamDescription;

Result<> QMAIFFWriter::startWriteFile(const QString &path, const QVariantMap &metadata) {
    return openFile(path, QMAIFFFormat(), metadata);
}

Result<> QMAIFFWriter::startWriteData(int64_t frames, const QMSoundQuality &quality, int64_t &) {
    if (Result<> started = startConversion(frames, quality, true); !started)
        return started;
    _frameBytes = quality.sample();
    if (isTooLong(double(frames)))
        return platform::errorWithCode(EFBIG);

    const StreamDescription &format = fileFormat();
    const quint32 compression = !format.isPcm() ? format.formatId : format.isFloat() ? fourChars("fl32") : 0;
    startForm(compression ? fourChars("AIFC") : fourChars("AIFF"));
    writeFormat(compression);
    writeAiffSpeakers(file(), speakers());
    writeAiffMarkers(file(), markers(), metadata());
    if (savesTags())
        for (const ChunkRole role : {ChunkRole::Tags, ChunkRole::Other})
            writeKeptAiffChunks(file(), metadata(), role);
    if (compression) {
        constexpr quint32 Version = 0xA2805140;
        file().StartWriteChunk(fourChars("FVER"));
        file() << Version;
        file().FinishWriteChunk();
    }
    file().StartWriteChunk(fourChars("SSND"));
    file() << quint32(0) << quint32(0); // no offset, and no blocks
    _samplesStart = file().GetMarker();
    expectFrames(frames);
    return fileResult();
}

void QMAIFFWriter::startForm(quint32 type) {
    file().SetStringType(CStream::PascalString);
    file().SetStringEncoding(platform::Encoding::MacRoman);
    file().StartWriteChunk(fourChars("FORM"));
    file() << type;
}

void QMAIFFWriter::writeFormat(quint32 compression) {
    const StreamDescription &format = fileFormat();
    const ExtendedNumber rate = ConvertToIeeeExtended(format.rate);
    file().StartWriteChunk(fourChars("COMM"));
    file() << qint16(format.channels);
    _framesField = file().GetMarker();
    file() << quint32(0) << qint16(format.bitsPerChannel);
    file().WriteData(rate.data(), rate.size());
    if (compression)
        file() << compression << CString();
    file().FinishWriteChunk();
}

bool QMAIFFWriter::isTooLong(double frames) {
    constexpr double Most = 0xFFF00000; // leaves room for frames that a conversion of the rate may add
    const double packets = frames * resampleFactor() / fileFormat().framesPerPacket;
    const double bytes = packets * fileFormat().bytesPerPacket;
    return double(file().GetMarker() + tag().size()) + bytes > Most;
}

Result<> QMAIFFWriter::writeBlock(const void *samples, int64_t bytes) {
    if (Result<> before = waitForBlock(); !before)
        return before;
    if (isTooLong(double(bytes / _frameBytes)))
        return platform::errorWithCode(EFBIG);
    return QMRingBufferWriter::writeBlock(samples, bytes);
}

Result<> QMAIFFWriter::endWriteData() {
    if (Result<> finished = finishConversion(); !finished)
        return finished;
    const int64_t packets = (file().GetMarker() - _samplesStart) / fileFormat().bytesPerPacket;
    file().FinishWriteChunk();
    writeTag();
    file().FinishWriteChunk();
    file().SetMarker(_framesField);
    file() << quint32(packets);
    return fileResult();
}

void QMAIFFWriter::writeLengths(int64_t end) {
    constexpr int Form = 4, Samples = 12; // the positions of the lengths: in the file, and before the samples
    file().SetMarker(Form);
    file() << quint32(end - Form - 4);
    file().SetMarker(_samplesStart - Samples);
    file() << quint32(end - _samplesStart + 8);
    file().SetMarker(_framesField);
    file() << quint32((end - _samplesStart) / fileFormat().bytesPerPacket);
}

static double secondsOfAiff(CFile &file) {
    if (!file.OpenFirstChunk(fourChars("COMM")))
        return 0;
    qint16 channels, bits;
    quint32 packets;
    ExtendedNumber rate{};
    file >> channels >> packets >> bits;
    file.ReadData(rate.data(), rate.size());
    quint32 compression;
    file >> compression;
    const double frames = compression == SampleDecoder::AppleAdpcm ? 64.0 * packets : packets;
    return frames / std::max(ConvertFromIeeeExtended(rate), 1.0);
}

Result<> QMAIFFWriter::copySamples(const QString &path, bool keepsMarkers, QMProcessing &task) {
    CFile from(CFileRec(path), CFile::ReadOnly);
    Cid3Header().ParseFromStream(from); // skips a tag at the beginning
    quint32 form, length, type;
    from >> form >> length >> type;
    from.OpenChunkList();
    makeTag(false, secondsOfAiff(from));
    startForm(type);
    int64_t size = 0;
    from.RewindChunkList();
    while (const quint32 id = from.OpenChunk(&size)) {
        const ChunkRole role = roleOfAiffChunk(from, id);
        const bool stays = role == ChunkRole::Sound || role == ChunkRole::Other ||
                           (role == ChunkRole::Markers && keepsMarkers);
        if (stays)
            if (Result<> copied = copyChunk(id, from, from.GetMarker(), size); !copied)
                return copied;
        from.CloseChunk();
    }
    if (!keepsMarkers)
        writeAiffMarkers(file(), markers(), metadata());
    if (savesTags())
        writeKeptAiffChunks(file(), metadata(), ChunkRole::Tags);
    const std::optional<int64_t> samples = openAiffSamples(from);
    if (!samples)
        return platform::errorWithCode(EINVAL);
    file().StartWriteChunk(fourChars("SSND"));
    if (Result<> copied =
            copyBytes(from, *samples, file(), [&](double done) { return task.progressTask(done); });
        !copied)
        return copied;
    file().FinishWriteChunk();
    writeTag();
    file().FinishWriteChunk();
    return fileResult();
}

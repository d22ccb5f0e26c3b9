#include "app/formats/QMRingBufferWriter.h"

#include "app/formats/PlainFormat.h"
#include "app/formats/SampleDecoder.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/formats/Speakers.h"
#include "framework/formats/TrackSource.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/sources/PeakMeter.h"
#include "framework/sources/QMAudioConverter.h"
#include "platform/base/Errors.h"
#include "platform/base/FourChars.h"

#include <QFile>
#include <algorithm>
#include <atomic>
#include <mutex>

using platform::AudioBuffers;
using platform::fourChars;
using platform::Result;
using platform::StreamDescription;

static constexpr int64_t FramesAtOnce = 1 << 18;

/// Provides the frames of the blocks, one after the other.
class QMRingBufferWriter::BlockSource : public QMAudioSource {
public:
    explicit BlockSource(const StreamDescription &format) : _format(format) {}

    void setBlock(const void *samples, int64_t bytes) {
        const auto *first = static_cast<const std::byte *>(samples);
        _block.assign(first, first + bytes);
        _position = 0;
    }
    void end() { _ended = true; }
    std::byte *frames() { return _block.data(); }
    int64_t count() const { return int64_t(_block.size()) / _format.bytesPerFrame; }

    StreamDescription format() const override { return _format; }
    bool handlesFormat(const StreamDescription &format) const override { return format == _format; }
    bool moreToCome() const override { return !_ended; }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        const int64_t frameBytes = _format.bytesPerFrame;
        frames = std::min(frames, (int64_t(_block.size()) - _position) / frameBytes);
        std::copy_n(_block.data() + _position, frames * frameBytes, buffers[0].data);
        _position += frames * frameBytes;
        return frames > 0;
    }

private:
    const StreamDescription _format;
    std::vector<std::byte> _block;
    int64_t _position = 0;
    bool _ended = false;
};

QMRingBufferWriter::QMRingBufferWriter() { _written.finish(); }

QMRingBufferWriter::~QMRingBufferWriter() { _written.wait(); }

Result<std::shared_ptr<QMAudioSource>> QMRingBufferWriter::sourceForTracks(const Tracks &tracks,
                                                                           const QVariantMap &metadata) {
    if (tracks.empty() || (tracks.size() == 1 && tracks.front()->offset() == 0))
        return QMSoundFormatWriter::sourceForTracks(tracks, metadata);
    const SpeakerOrder speakers = speakersForTracks(tracks);
    setSpeakers(speakers.mask, int(speakers.order.size()));
    return sourceOfChannels(tracks, speakers.order);
}

bool QMRingBufferWriter::setSpeakers(uint32_t mask, int) {
    _speakers = mask;
    return true;
}

Result<> QMRingBufferWriter::openFile(const QString &path, const PlainFormat &format,
                                      const QVariantMap &metadata) {
    _metadata = metadata;
    _settings = format.settingsFromMetadata(metadata);
    QFile::resize(path, 0); // empties an existing file
    const uint32_t type = format.fileTypes().front();
    _file = std::make_unique<CFile>(CFileRec(path, {type, fourChars("VLPR")}), CFile::ReadWrite);
    return fileResult();
}

void QMRingBufferWriter::makeTag(bool isForNewSound, double seconds, bool othersTellChapters) {
    QVariantMap metadata = _metadata;
    if (othersTellChapters && !QMid3Converter::hasFrame(_metadata, fourChars("CHAP")))
        metadata.remove(key::Markers); // otherwise, players would show the markers twice
    QMid3Converter converter;
    converter.setNewSound(isForNewSound);
    converter.setLength(seconds);
    if (!isForNewSound)
        converter.setVersion(QMid3Converter::versionOf(_metadata));
    converter.setKeepsMarkers(false); // they are stored in chunks of their own
    if (savesTags() && QMid3Converter::hasTags(_metadata))
        _tag = converter.dataFromTags(metadata);
}

QMMarkerList::Markers QMRingBufferWriter::markers() const {
    auto markers = QMMarkerList::scaledMarkers(markersIn(_metadata), _resampleFactor);
    for (QMMarker &marker : markers)
        marker.position = std::clamp<int64_t>(marker.position, 0, UINT32_MAX);
    return markers;
}

void QMRingBufferWriter::writeTag(uint32_t chunk) {
    if (_tag.isEmpty())
        return;
    _file->StartWriteChunk(chunk);
    _file->WriteData(_tag.constData(), _tag.size());
    _file->FinishWriteChunk();
}

Result<> QMRingBufferWriter::copyChunk(uint32_t id, CFile &from, int64_t start, int64_t size) {
    _file->StartWriteChunk(id);
    from.SetMarker(start);
    Result<> copied = copyBytes(from, size, *_file, [](double) { return false; });
    _file->FinishWriteChunk();
    return copied;
}

Result<> QMRingBufferWriter::fileResult() { return resultOf(*_file); }

Result<> QMRingBufferWriter::startConversion(int64_t frames, const QMSoundQuality &quality, bool bigEndian) {
    makeTag(true, double(frames) / quality.rate());
    const double wantedRate = _settings["resampleRate"].toDouble();
    const bool resamples = _settings["resample"].toBool() && wantedRate >= 1000;
    const double rate = resamples ? wantedRate : quality.rate();
    _resampleFactor = rate / quality.rate();

    const uint32_t code = _settings["formatID"].toUInt();
    const bool coded = code != 0;
    const int bits = coded ? 16 : _settings["bitdepth"].toInt();
    StreamDescription samples = StreamDescription::interleaved(rate, quality.channels(), bits);
    if (bigEndian && !coded)
        samples.flags |= StreamDescription::BigEndian;
    else if (bits == 8)
        samples.flags &= ~StreamDescription::SignedInteger;

    const bool losesBits = bits < 24 && (bits < 8 * quality.bytes() || resamples);
    _dithers = losesBits && !coded && _settings["dither"].toBool();
    _fileFormat = samples;
    if (code == SampleDecoder::AppleAdpcm) {
        _fileFormat = SampleDecoder::packets(code, rate, quality.channels(), 34 * quality.channels(), 64);
        _fileFormat.bitsPerChannel = 16;
        _packets.emplace(quality.channels());
    } else if (coded) {
        _fileFormat.formatId = code;
        _fileFormat.bytesPerPacket = _fileFormat.bytesPerFrame = _fileFormat.channels;
        _fileFormat.bitsPerChannel = 8;
    }

    _blocks = std::make_shared<BlockSource>(quality.format());
    StreamDescription toEncode = quality.format();
    if (resamples) {
        toEncode = StreamDescription::interleaved(rate, quality.channels(), 32);
        const auto converter = std::make_shared<QMAudioConverter>(_blocks, toEncode);
        converter->setMaster(true);
        converter->start();
        if (const auto error = converter->error())
            return *error;
        _resampled = converter;
        _samples = platform::AudioBlock(toEncode, FramesAtOnce);
    }
    _encoder.emplace(toEncode, _packets ? samples : _fileFormat, _dithers);
    return {};
}

void QMRingBufferWriter::expectFrames(int64_t frames) {
    _file->ExpectData(int64_t(double(frames) * _resampleFactor) / _fileFormat.framesPerPacket *
                      _fileFormat.bytesPerPacket);
}

Result<> QMRingBufferWriter::writeBlock(const void *samples, int64_t bytes) {
    if (Result<> before = waitForBlock(); !before)
        return before;
    _blocks->setBlock(samples, bytes);
    _written = platform::Completion();
    platform::async([this, written = _written] { // the destructor waits for this job
        _result = convert();
        written.finish();
    });
    return {};
}

Result<> QMRingBufferWriter::flush() {
    if (Result<> before = waitForBlock(); !before)
        return before;
    const int64_t end = _file->GetMarker();
    writeLengths(end);
    _file->SetMarker(end);
    _file->WriteBlock(nullptr, end, 0); // writes the data that the stream still buffers
    return fileResult();
}

Result<> QMRingBufferWriter::waitForBlock() {
    _written.wait();
    return _result;
}

Result<> QMRingBufferWriter::convert() try {
    if (!_resampled)
        return writeSamples(_blocks->frames(), _blocks->count());
    int64_t frames = _samples.frames();
    while (_resampled->retrieveData(_samples.buffers(), frames)) {
        if (Result<> written = writeSamples(_samples.buffers()[0].data, frames); !written)
            return written;
        frames = _samples.frames();
    }
    if (const auto error = _resampled->error())
        return *error;
    return {};
} catch (const std::exception &exception) {
    return platform::errorWithText(exception.what());
}

void QMRingBufferWriter::writeBytes(std::span<const std::byte> bytes) {
    _file->WriteData(bytes.data(), int64_t(bytes.size()));
}

Result<> QMRingBufferWriter::writeSamples(std::byte *samples, int64_t frames) {
    const std::span<const std::byte> encoded = _encoder->encode(samples, frames);
    if (_packets)
        writeBytes(_packets->encode(
            {reinterpret_cast<const int16_t *>(encoded.data()), encoded.size() / sizeof(int16_t)}));
    else
        writeBytes(encoded);
    return fileResult();
}

Result<> QMRingBufferWriter::writeBlocks(QMAudioSource &source, int64_t blockBytes, QMProcessing &task) {
    auto *meter = dynamic_cast<PeakMeter *>(&source);
    const auto *reader = dynamic_cast<const QMSoundReader *>(meter ? meter->source().get() : &source);
    const std::optional<QMSoundData> data =
        reader && !_resampled && !_packets ? reader->data() : std::nullopt;
    return data ? writeSound(*data, meter, task) : QMSoundFormatWriter::writeBlocks(source, blockBytes, task);
}

/// Writes a sound. While one thread writes a block, another one prepares the next. Integers that the file can
/// store are never converted to floats.
Result<> QMRingBufferWriter::writeSound(const QMSoundData &data, PeakMeter *meter, QMProcessing &task) try {
    const StreamDescription sound = data.quality().format();
    const int channels = int(sound.channels), bits = int(_fileFormat.bitsPerChannel);
    const auto integers = StreamDescription::interleaved(sound.rate, channels, bits);
    const bool takesIntegers = sound.isFloat() && _fileFormat.isPcm() && !_fileFormat.isFloat();
    const int64_t start = _file->GetMarker(), frameBytes = _fileFormat.bytesPerFrame;
    const int64_t blocks = (data.length() + FramesAtOnce - 1) / FramesAtOnce;
    std::atomic<int64_t> next = 0;
    std::atomic<bool> ended = false;
    // The system writes one block at a time anyway, but waiting there would be more expensive.
    std::mutex writing;
    int64_t written = 0;

    const auto writeSome = [&](int) {
        SampleEncoder fromSound(sound, _fileFormat, _dithers), fromIntegers(integers, _fileFormat, false);
        std::vector<std::byte> samples(size_t(FramesAtOnce * sound.bytesPerFrame));
        for (int64_t block = next++; block < blocks && !ended; block = next++) {
            const int64_t first = block * FramesAtOnce,
                          frames = std::min(FramesAtOnce, data.length() - first);
            const bool packed = takesIntegers && data.readIntegers(samples.data(), first, frames, bits / 8);
            if (!packed)
                data.read(samples.data(), first, frames);
            if (!packed && meter)
                meter->note(reinterpret_cast<float *>(samples.data()), frames * channels);
            if (!packed && sound.isFloat())
                limit(reinterpret_cast<float *>(samples.data()), frames * channels);
            const auto encoded = (packed ? fromIntegers : fromSound).encode(samples.data(), frames);
            const std::lock_guard lock(writing);
            if (!_file->WriteBlock(encoded.data(), start + first * frameBytes, int64_t(encoded.size())) ||
                task.progressTask(double(++written) / double(blocks)))
                ended = true;
        }
    };
    _file->WriteBlock(nullptr, start, 0); // writes buffered data before the threads start
    platform::parallel(int(std::min<int64_t>(blocks, 2)), writeSome);
    if (Result<> result = fileResult(); !result)
        return result;
    if (task.cancelled())
        return platform::Error::cancelled();
    _file->SetMarker(start + data.length() * frameBytes);
    return {};
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

Result<> QMRingBufferWriter::finishConversion() {
    if (Result<> before = waitForBlock(); !before)
        return before;
    if (_resampled) {
        _blocks->end();
        Result<> result = convert();
        _resampled->stop();
        if (!result)
            return result;
    }
    if (_packets)
        writeBytes(_packets->finish());
    return fileResult();
}

Result<> QMRingBufferWriter::endWrite() {
    _file->CloseFile();
    return fileResult();
}

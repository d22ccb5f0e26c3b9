#include "app/formats/QMRingBufferWriter.h"

#include "app/formats/PlainFormat.h"
#include "app/formats/SampleCodes.h"
#include "app/formats/SampleDecoder.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/formats/Speakers.h"
#include "framework/formats/TrackSource.h"
#include "framework/model/QMSoundQuality.h"
#include "framework/model/QMTrack.h"
#include "framework/sources/QMAudioConverter.h"
#include "framework/sources/QMQuantiser.h"
#include "platform/audio/SampleConversion.h"
#include "platform/base/Errors.h"
#include "platform/base/FourChars.h"

#include <QFile>
#include <algorithm>
#include <atomic>

using platform::AudioBuffers;
using platform::fourChars;
using platform::Result;
using platform::StreamDescription;

static constexpr int64_t FramesAtOnce = 1 << 16;

/// Gives out the frames of one block after the other.
class QMRingBufferWriter::BlockSource : public QMAudioSource {
public:
    explicit BlockSource(const StreamDescription &format) : _format(format) {}

    void setBlock(const void *samples, int64_t bytes) {
        const auto *first = static_cast<const std::byte *>(samples);
        _block.assign(first, first + bytes);
        _position = 0;
    }
    void end() { _ended = true; }
    std::byte *block() { return _block.data(); }
    int64_t bytes() const { return int64_t(_block.size()); }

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

/// Whether floats become integers of so many bits without loss.
static bool lieOnSteps(const float *samples, int64_t count, uint32_t bits) {
    constexpr float Rounding = 0x1.8p23F; // beside it, floats have no fraction
    const auto steps = float(1 << (bits - 1));
    int between = 0;
    for (int64_t i = 0; i < count; i++) {
        const float step = samples[i] * steps;
        between |= step + Rounding - Rounding != step;
    }
    return !between;
}

QMRingBufferWriter::QMRingBufferWriter() { _written.finish(); }

QMRingBufferWriter::~QMRingBufferWriter() { _written.wait(); }

Result<std::shared_ptr<QMAudioSource>> QMRingBufferWriter::sourceForTracks(const Tracks &tracks,
                                                                           const QVariantMap &metadata) {
    if (tracks.empty() || (tracks.size() == 1 && tracks.front()->offset() == 0))
        return QMSoundFormatWriter::sourceForTracks(tracks, metadata);
    const SpeakerOrder speakers = speakersForTracks(tracks);
    _speakers = speakers.mask;
    return sourceOfChannels(tracks, speakers.order);
}

Result<> QMRingBufferWriter::openFile(const QString &path, const PlainFormat &format,
                                      const QVariantMap &metadata) {
    _metadata = metadata;
    _settings = format.settingsFromMetadata(metadata);
    makeTag(false);
    QFile::resize(path, 0); // what it held, if it is there already
    const uint32_t type = format.fileTypes().front();
    _file = std::make_unique<CFile>(CFileRec(path, {type, fourChars("VLPR")}), CFile::ReadWrite);
    return fileResult();
}

void QMRingBufferWriter::makeTag(bool isForNewSound) {
    QMid3Converter converter;
    converter.setNewSound(isForNewSound);
    if (!isForNewSound)
        converter.setVersion(QMid3Converter::versionOf(_metadata));
    converter.setKeepsMarkers(false); // which chunks of their own hold
    if (savesTags() && QMid3Converter::hasTags(_metadata))
        _tag = converter.dataFromTags(_metadata);
}

QMMarkerList::Markers QMRingBufferWriter::markers() const {
    const auto list = platform::archivedObject<QMMarkerList>(_metadata["QMMarkerList"]);
    if (!list)
        return {};
    auto markers = QMMarkerList::scaledMarkers(list->markers(), _resampleFactor);
    for (QMMarker &marker : markers)
        marker.position = std::clamp<int64_t>(marker.position, 0, UINT32_MAX);
    return markers;
}

void QMRingBufferWriter::writeTag() {
    if (_tag.isEmpty())
        return;
    _file->StartWriteChunk(fourChars("ID3 "));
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

Result<> QMRingBufferWriter::startConversion(const QMSoundQuality &quality, bool bigEndian) {
    makeTag(true);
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
    _isSimple = !resamples && !coded && (!_dithers || quality.format().isFloat());
    _blocks = std::make_shared<BlockSource>(quality.format());
    _converted = conversion(samples);
    _converted->start();
    if (const auto error = _converted->error())
        return *error;
    _samples = platform::AudioBlock(samples, FramesAtOnce);
    _fileFormat = samples;
    if (coded) {
        _fileFormat.formatId = code;
        _fileFormat.bytesPerPacket = _fileFormat.bytesPerFrame = _fileFormat.channels;
        _fileFormat.bitsPerChannel = 8;
    }
    return {};
}

std::shared_ptr<QMAudioSource> QMRingBufferWriter::conversion(const StreamDescription &samples) const {
    std::shared_ptr<QMAudioSource> source = _blocks;
    if (_dithers) {
        const auto floats = StreamDescription::interleaved(samples.rate, int(samples.channels), 32);
        source = QMQuantiser::quantised(QMAudioConverter::convertedTo(floats, _blocks),
                                        int(samples.bitsPerChannel), true);
    }
    const auto converter = std::make_shared<QMAudioConverter>(source, samples);
    converter->setMaster(true);
    return converter;
}

void QMRingBufferWriter::expectFrames(int64_t frames) {
    _file->ExpectData(int64_t(double(frames) * _resampleFactor) * _fileFormat.bytesPerFrame);
}

Result<> QMRingBufferWriter::writeBlock(const void *samples, int64_t bytes) {
    if (Result<> before = waitForBlock(); !before)
        return before;
    _blocks->setBlock(samples, bytes);
    _written = platform::Completion();
    platform::async([this, written = _written] { // which the destructor waits for
        _result = convert();
        written.finish();
    });
    return {};
}

Result<> QMRingBufferWriter::waitForBlock() {
    _written.wait();
    return _result;
}

Result<> QMRingBufferWriter::convert() try {
    if (_isSimple && convertAtOnce())
        return fileResult();
    int64_t frames = _samples.frames();
    while (_converted->retrieveData(_samples.buffers(), frames)) {
        if (Result<> written = writeSamples(frames); !written)
            return written;
        frames = _samples.frames();
    }
    if (const auto error = _converted->error())
        return *error;
    return {};
} catch (const std::exception &exception) {
    return platform::errorWithText(exception.what());
}

/// On all cores. No: from now on there is something to dither, where one sample depends on the others.
bool QMRingBufferWriter::convertAtOnce() {
    constexpr int64_t Piece = 1 << 14;
    const StreamDescription from = _blocks->format();
    const int channels = int(from.channels);
    std::byte *block = _blocks->block();
    const int64_t frames = _blocks->bytes() / from.bytesPerFrame;
    if (_samples.frames() < frames)
        _samples = platform::AudioBlock(_fileFormat, frames);
    const AudioBuffers converted = _samples.buffers();
    std::atomic<bool> isSimple = true;
    platform::parallel(int((frames + Piece - 1) / Piece), [&](int piece) {
        const int64_t start = piece * Piece, count = std::min(Piece, frames - start);
        const AudioBuffers samples(block + start * from.bytesPerFrame, count * from.bytesPerFrame, channels);
        if (_dithers && !lieOnSteps(samples.samples<float>(0), count * channels, _fileFormat.bitsPerChannel))
            isSimple = false;
        if (isSimple)
            convertSamples(from, samples, _fileFormat, converted.after(start * _fileFormat.bytesPerFrame),
                           count);
    });
    _isSimple = isSimple;
    if (_isSimple)
        _file->WriteData(converted[0].data, frames * _fileFormat.bytesPerFrame);
    return _isSimple;
}

Result<> QMRingBufferWriter::writeSamples(int64_t frames) {
    std::byte *samples = _samples.buffers()[0].data;
    if (!_fileFormat.isPcm()) // a byte takes the place of two
        encodeSamples(_fileFormat.formatId == SampleDecoder::ALaw ? SampleCode::ALaw : SampleCode::MuLaw,
                      _samples.buffers().samples<int16_t>(0), samples, frames * _fileFormat.channels);
    _file->WriteData(samples, frames * _fileFormat.bytesPerFrame);
    return fileResult();
}

Result<> QMRingBufferWriter::finishConversion() {
    if (Result<> before = waitForBlock(); !before)
        return before;
    _blocks->end();
    Result<> result = _isSimple ? Result<>() : convert();
    _converted->stop();
    return result;
}

Result<> QMRingBufferWriter::endWrite() {
    _file->CloseFile();
    return fileResult();
}

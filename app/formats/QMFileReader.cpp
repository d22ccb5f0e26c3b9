#include "app/formats/QMFileReader.h"

#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <algorithm>

using platform::Result;
using platform::StreamDescription;

static constexpr int64_t BlockBytes = 1 << 18;

QMFileReader::QMFileReader(const QString &path, const StreamDescription &samples, SampleDecoder decoder,
                           int64_t offset) :
    _file(CFileRec(path), CFile::ReadOnly),
    _samples(samples),
    _decoder(std::move(decoder)),
    _offset(offset),
    _packets(std::max<int64_t>(_file.GetStreamLength() - offset, 0) / samples.bytesPerPacket) {}

Result<std::shared_ptr<QMFileReader>>
QMFileReader::readFromFile(const QString &path, const StreamDescription &samples, int64_t offset) {
    std::optional<SampleDecoder> decoder = SampleDecoder::create(samples);
    if (!decoder || samples.bytesPerPacket == 0)
        return platform::errorWithText(
            QCoreApplication::translate("QMFileReader", "Samples of this format can't be read."));
    const std::shared_ptr<QMFileReader> reader(new QMFileReader(path, samples, *std::move(decoder), offset));
    if (!reader->_file.IsValid())
        return platform::errorWithCode(reader->_file.LastError());
    if (reader->_packets == 0)
        return platform::errorWithText(
            QCoreApplication::translate("QMFileReader", "There are no samples behind the header."));
    return reader;
}

StreamDescription QMFileReader::format() const {
    return StreamDescription::interleaved(_samples.rate, int(_samples.channels), 32);
}

void QMFileReader::start() {
    _next = 0;
    _decoded.clear();
    _taken = 0;
    _error.reset();
}

bool QMFileReader::decodeNext() {
    const int64_t count =
        std::min(std::max<int64_t>(BlockBytes / _samples.bytesPerPacket, 1), _packets - _next);
    _read.resize(size_t(count * _samples.bytesPerPacket));
    const int64_t position = _offset + _next * _samples.bytesPerPacket;
    if (_file.ReadBlock(_read.data(), position, int64_t(_read.size())) < int64_t(_read.size()))
        _error = platform::errorWithCode(_file.LastError());
    if (_error || count == 0)
        return false;
    _decoded.resize(size_t(count * _samples.framesPerPacket * _samples.channels));
    _decoder.decode(_read.data(), count, 32, reinterpret_cast<std::byte *>(_decoded.data()));
    _next += count;
    _taken = 0;
    return true;
}

bool QMFileReader::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    if (_taken == _decoded.size() && !decodeNext()) {
        frames = 0;
        return false;
    }
    frames = std::min(frames, int64_t((_decoded.size() - _taken) / _samples.channels));
    const size_t count = size_t(frames) * _samples.channels;
    std::copy_n(_decoded.data() + _taken, count, buffers.samples<float>(0));
    _taken += count;
    return true;
}

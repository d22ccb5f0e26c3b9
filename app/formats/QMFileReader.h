#pragma once

#include "app/formats/SampleDecoder.h"
#include "framework/base/CFile.h"
#include "framework/sources/QMAudioSource.h"

#include <vector>

/// Plays samples in a file as floats. They begin at a given position, whatever comes before them.
class QMFileReader : public QMAudioSource {
public:
    /// Returns an error if the file has no samples there, or their format isn't supported.
    static platform::Result<std::shared_ptr<QMFileReader>>
    readFromFile(const QString &path, const platform::StreamDescription &samples, int64_t offset);

    platform::StreamDescription format() const override;
    void start() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override { return _error; }
    int64_t approximateFrames() const override { return _packets * _samples.framesPerPacket; }
    double approximatePos() const override { return double(_next) / double(_packets); }

private:
    QMFileReader(const QString &path, const platform::StreamDescription &samples, SampleDecoder decoder,
                 int64_t offset);
    bool decodeNext();

    CFile _file;
    const platform::StreamDescription _samples;
    SampleDecoder _decoder;
    const int64_t _offset;
    const int64_t _packets; ///< the number of complete packets
    int64_t _next = 0;      ///< the next packet
    std::vector<std::byte> _read;
    std::vector<float> _decoded;
    size_t _taken = 0; ///< the number of decoded samples that have been delivered
    std::optional<platform::Error> _error;
};

#pragma once

#include "framework/sources/QMAudioSource.h"

#include <vector>

/// Joins sources one after another, in the format of the first. Each one is started when the previous one has
/// ended.
class QMConcatenateSources : public QMAudioSource {
public:
    explicit QMConcatenateSources(const std::vector<std::shared_ptr<QMAudioSource>> &sources);

    platform::StreamDescription format() const override { return _format; }
    bool handlesFormat(const platform::StreamDescription &format) const override { return format == _format; }
    void start() override;
    void stop() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;
    bool moreToCome() const override;
    int64_t approximateFrames() const override;
    double approximatePos() const override;
    int64_t currentPos() const override { return _pos; }

private:
    QMAudioSource *current() const;

    platform::StreamDescription _format;
    std::vector<std::shared_ptr<QMAudioSource>> _sources;
    size_t _index; ///< of the current source; behind the last one while stopped
    int64_t _pos = 0;
};

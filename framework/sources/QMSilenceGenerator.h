/*
 * Serves a fixed number of silent frames and keeps a position as its only progress: start()
 * rewinds it, and each pull moves it forward.
 */
#pragma once

#include "framework/sources/QMAudioSource.h"

/// A number of silent frames, in any format in which zeros are silent.
class QMSilenceGenerator : public QMAudioSource {
public:
    QMSilenceGenerator(int64_t frames, const platform::StreamDescription &format) :
        _frames(frames), _format(format) {}

    platform::StreamDescription format() const override { return _format; }
    bool handlesFormat(const platform::StreamDescription &format) const override { return format == _format; }
    bool setFormat(const platform::StreamDescription &format) override;
    platform::StreamDescription closestFormatTo(const platform::StreamDescription &) const override {
        return _format;
    }
    void start() override { _pos = 0; }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    int64_t approximateFrames() const override { return _frames; }
    // A fraction from 0 to 1; an empty source reports 0 instead of dividing by zero.
    double approximatePos() const override { return _frames > 0 ? double(_pos) / double(_frames) : 0; }
    int64_t currentPos() const override { return _pos; }

private:
    // setFormat() leaves this count alone, so at twice the rate the silence lasts half as long.
    const int64_t _frames;
    int64_t _pos = 0;
    platform::StreamDescription _format;
};

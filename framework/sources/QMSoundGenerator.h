#pragma once

#include "framework/sources/QMEffectSource.h"

#include <atomic>

/// The base of sources that create samples: interleaved floats, for a given number of frames. The base itself
/// creates silence.
class QMSoundGenerator : public QMEffectSource {
public:
    explicit QMSoundGenerator(int64_t length) : _length(length) {}

    void setLength(int64_t frames) { _length = frames; } ///< may be called while another thread pulls
    void setRate(double rate) { _rate = rate; }
    void setNumChans(int channels) { _channels = channels; }

    platform::StreamDescription format() const override;
    bool handlesFormat(const platform::StreamDescription &wanted) const override {
        return wanted == format();
    }
    bool generates() const override { return true; }
    void start() override { _pos = 0; }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    int64_t approximateFrames() const override { return _length; }
    double approximatePos() const override;
    int64_t currentPos() const override { return _pos; }
    void jumpTo(int64_t position) override { _pos = position; }

protected:
    /// Copies format and length, for another().
    QMSoundGenerator(const QMSoundGenerator &other) :
        QMEffectSource(other),
        _length(other._length.load()),
        _rate(other._rate),
        _channels(other._channels) {}

    /// Writes the next frames.
    virtual void generate(float *samples, int channels, int64_t frames);

private:
    std::atomic<int64_t> _length;
    int64_t _pos = 0;
    double _rate = 44100;
    int _channels = 2;
};

#pragma once

#include "framework/sources/QMBasicAudioTransformer.h"
#include "platform/audio/Resampler.h"

#include <atomic>
#include <mutex>
#include <vector>

/// Delivers what its source does in another format: other samples, another layout, rate or number of
/// channels.
///
/// One channel becomes two alike, and two become one that is their mean. Otherwise channels keep their
/// places: further ones are left out, or stay silent. Positions count frames of the source.
///
/// Any thread may start, stop, change and move it while another one pulls.
class QMAudioConverter : public QMBasicAudioTransformer {
public:
    QMAudioConverter(const std::shared_ptr<QMAudioSource> &source, const platform::StreamDescription &format);

    /// For sound that is kept: the source itself if it can deliver that format, else a master converter.
    static std::shared_ptr<QMAudioSource> convertedTo(const platform::StreamDescription &format,
                                                      const std::shared_ptr<QMAudioSource> &source);

    /// 0 or 1 takes only that channel of two: alone, or in its place beside a silent one. Before start().
    void setMixType(int channel) { _mixType = channel; }
    /// Rates are converted as well as the user wants it ("QMHighQuality") and not just well enough to listen.
    /// Before start().
    void setMaster(bool master) { _master = master; }
    bool master() const { return _master; }
    static int conversionQuality();
    static platform::Resampler::Quality masterQuality(); ///< the same for whoever resamples by himself

    /// Also in the middle of a sound.
    void changeOutputRate(double rate);

    platform::StreamDescription format() const override;
    void start() override;
    void stop() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;
    int64_t approximateFrames() const override;
    void jumpTo(int64_t position) override;

private:
    class Access;

    void holdPulls();
    void prepare();
    void prepareMix();
    void prepareResamplers();
    void fail();

    // Each takes as many frames as are wanted, and answers how many there are in the same place.
    int64_t convertSome(const platform::AudioBuffers &to, int64_t most);
    platform::AudioBuffers pull(int64_t &frames);
    platform::AudioBuffers pullSamples(int64_t &frames);
    platform::AudioBuffers pullResampled(int64_t &frames);
    platform::AudioBuffers mix(const platform::AudioBuffers &samples, int64_t frames);
    int64_t resample(const platform::AudioBuffers &from, int64_t count, const platform::AudioBuffers &to,
                     int64_t room);

    int _mixType = -1;
    bool _master = false;

    mutable std::atomic<int> _waiting = 0; ///< threads, for the lock
    /// Guards all that a pull uses: the format, the source while it runs, and what follows.
    mutable std::mutex _mutex;
    bool _running = false;
    bool _ended = false; ///< the source, so that the resamplers give out what they hold
    std::optional<platform::Error> _error;
    platform::StreamDescription _from;
    std::vector<float> _gains; ///< of each channel of the source in each one here; none when nothing is mixed
    std::vector<platform::Resampler> _resamplers; ///< a channel each; none when the rate stays
    // What a pull brings, step by step. The blocks grow with the longest pull and are used again.
    platform::AudioBlock _pulled, _samples, _mixed, _resampled;
};

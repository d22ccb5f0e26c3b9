#pragma once

#include "framework/sources/QMBasicAudioTransformer.h"
#include "platform/audio/Resampler.h"

#include <atomic>
#include <mutex>
#include <vector>

/// Converts a source to another format: another sample type, layout, rate or number of channels.
///
/// Mono becomes stereo with two equal channels, and stereo becomes mono as the mean of both. Otherwise
/// channels keep their positions: additional ones are dropped, or stay silent. Positions are in frames of the
/// source.
///
/// Any thread may start, stop, change and move the converter while another one pulls.
class QMAudioConverter : public QMBasicAudioTransformer {
public:
    QMAudioConverter(const std::shared_ptr<QMAudioSource> &source, const platform::StreamDescription &format);

    /// For sound that will be stored: returns the source itself if it can deliver that format, or else a
    /// converter with setMaster(true).
    static std::shared_ptr<QMAudioSource> convertedTo(const platform::StreamDescription &format,
                                                      const std::shared_ptr<QMAudioSource> &source);

    /// With 0 or 1, takes only that channel of a stereo source: alone, or in its position beside a silent
    /// one. Call this before start().
    void setMixType(int channel) { _mixType = channel; }
    /// If true, rates are converted in the quality that the user has chosen ("QMHighQuality"), and not only
    /// well enough for listening. Call this before start().
    void setMaster(bool master) { _master = master; }
    bool master() const { return _master; }
    static int conversionQuality();
    /// Returns the same quality for code with a resampler of its own.
    static platform::Resampler::Quality masterQuality();

    /// Changes the rate, also while another thread pulls.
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

    // Each of these takes the number of frames wanted, and changes it to the number of frames returned.
    int64_t convertSome(const platform::AudioBuffers &to, int64_t most);
    platform::AudioBuffers pull(int64_t &frames);
    platform::AudioBuffers pullSamples(int64_t &frames);
    platform::AudioBuffers pullResampled(int64_t &frames);
    platform::AudioBuffers mix(const platform::AudioBuffers &samples, int64_t frames);
    int64_t resample(const platform::AudioBuffers &from, int64_t count, const platform::AudioBuffers &to,
                     int64_t room);

    int _mixType = -1;
    bool _master = false;

    mutable std::atomic<int> _waiting = 0; ///< the number of threads that wait for the lock
    /// Guards everything that a pull uses: the format, the source while it runs, and the following members.
    mutable std::mutex _mutex;
    bool _running = false;
    bool _ended = false; ///< the source has ended, so the resamplers can deliver the rest
    std::optional<platform::Error> _error;
    platform::StreamDescription _from;
    std::vector<float> _gains; ///< of each source channel in each output channel; empty if nothing is mixed
    /// One for each channel; empty if the rate stays the same.
    std::vector<platform::Resampler> _resamplers;
    // Buffers for the steps of a pull. They grow with the longest pull, and are used again.
    platform::AudioBlock _pulled, _samples, _mixed, _resampled;
};

#pragma once

#include "framework/model/QMSoundSelection.h"
#include "framework/sources/QMAudioSource.h"

#include <mutex>
#include <vector>

class QMSound;
class QMSoundData;

/// Delivers the samples of a range of a sound as they are stored; only the selected channels. What of the
/// range lies outside the sound is silence. Follows what is edited meanwhile, and may be sent elsewhere by
/// another thread.
class QMSoundReader : public QMAudioSource {
public:
    static std::shared_ptr<QMSoundReader> readSound(const std::shared_ptr<const QMSound> &sound);
    static std::shared_ptr<QMSoundReader> readSound(const std::shared_ptr<const QMSound> &sound,
                                                    const QMSoundSelection &selection);
    /// What is selected when it starts; from there to the end when nothing is.
    static std::shared_ptr<QMSoundReader> readSoundFromInsertion(const std::shared_ptr<const QMSound> &sound);
    QMSoundReader(const std::shared_ptr<const QMSound> &sound, const QMSoundSelection &selection);

    const std::shared_ptr<const QMSound> &source() const { return _source; }
    void setSelection(const QMSoundSelection &selection);
    /// All that it would deliver now, unless it leaves channels out or goes beyond the sound.
    std::optional<QMSoundData> data() const;

    platform::StreamDescription format() const override;
    void start() override;
    void stop() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;

    int64_t approximateFrames() const override;
    double approximatePos() const override;
    int64_t currentPos() const override;
    void jumpTo(int64_t position) override;

private:
    const std::shared_ptr<const QMSound> _source;
    bool _fromInsertion = false;

    mutable std::mutex _mutex; // guards all below
    QMSoundSelection _range;
    int64_t _position;
    std::optional<platform::Error> _error;
    std::vector<std::byte> _allChannels; // of which some are taken
};

#pragma once

#include "framework/model/QMSoundSelection.h"
#include "framework/sources/QMAudioSource.h"

#include <mutex>
#include <vector>

class QMSound;
class QMSoundData;

/// A source that delivers a range of a sound in its stored format, with only the selected channels. Positions
/// outside the sound give silence. Edits take effect during reading, and another thread may change the
/// position.
class QMSoundReader : public QMAudioSource {
public:
    static std::shared_ptr<QMSoundReader> readSound(const std::shared_ptr<const QMSound> &sound);
    static std::shared_ptr<QMSoundReader> readSound(const std::shared_ptr<const QMSound> &sound,
                                                    const QMSoundSelection &selection);
    /// Reads the selection at the time of start(), or if it is empty, everything from its position to the
    /// end.
    static std::shared_ptr<QMSoundReader> readSoundFromInsertion(const std::shared_ptr<const QMSound> &sound);
    QMSoundReader(const std::shared_ptr<const QMSound> &sound, const QMSoundSelection &selection);

    const std::shared_ptr<const QMSound> &source() const { return _source; }
    void setSelection(const QMSoundSelection &selection);
    /// Returns the data that this source would deliver now, or no value if channels are left out or the range
    /// exceeds the sound.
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

    mutable std::mutex _mutex; // guards the following members
    QMSoundSelection _range;
    int64_t _position;
    std::optional<platform::Error> _error;
    std::vector<std::byte> _allChannels; // a buffer for frames from which only some channels are taken
};

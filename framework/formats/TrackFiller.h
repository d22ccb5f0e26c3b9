#pragma once

#include "framework/formats/Speakers.h"
#include "framework/model/QMSoundQuality.h"

#include <deque>

/// Creates the tracks of a file from its interleaved frames, which arrive in blocks of any length.
class TrackFiller {
public:
    /// Speakers is the mask of a WAV file, or 0 for the usual speakers of that number of channels.
    explicit TrackFiller(const QMSoundQuality &quality, uint32_t speakers = 0);
    ~TrackFiller();

    void add(std::span<const std::byte> frames);
    /// Adds silence in place of frames that a damaged file has lost, so that the rest keeps its position.
    /// Adds none if all missing parts together would be longer than the sound so far plus ten minutes: the
    /// file's frame numbers can't be trusted then.
    void addMissing(int64_t frames);

    /// Throws a QMStorageError if the sound couldn't be stored.
    std::vector<std::shared_ptr<QMTrack>> finish();

private:
    class Sound;
    void store(std::span<const std::byte> frames);

    const QMSoundQuality _quality;
    const std::vector<TrackChannels> _layout;
    std::deque<Sound> _sounds;      ///< one for each track
    std::vector<std::byte> _picked; ///< the part of a block that belongs to one track
    int64_t _bytes = 0;             ///< of the sound without the added silence
    int64_t _missing = 0;           ///< in frames
};

#pragma once

#include "framework/formats/Speakers.h"
#include "framework/model/QMSoundQuality.h"

#include <deque>

/// Makes the tracks of a file of its interleaved frames, which come in blocks of any length.
class TrackFiller {
public:
    /// The speakers are those of a WAV file's mask. 0: the usual ones for that many channels.
    explicit TrackFiller(const QMSoundQuality &quality, uint32_t speakers = 0);
    ~TrackFiller();

    void add(std::span<const std::byte> frames);
    /// Silence in place of what a damaged file has lost, so that the rest stays where it belongs. None where
    /// all of it would last longer than the sound so far and ten minutes: whoever numbered the frames meant
    /// something else then.
    void addMissing(int64_t frames);

    /// Throws a QMStorageError when something could not be stored.
    std::vector<std::shared_ptr<QMTrack>> finish();

private:
    class Sound;
    void store(std::span<const std::byte> frames);

    const QMSoundQuality _quality;
    const std::vector<TrackChannels> _layout;
    std::deque<Sound> _sounds;      ///< one for each track
    std::vector<std::byte> _picked; ///< of a block, what belongs to one of them
    int64_t _bytes = 0;             ///< of the sound that was there
    int64_t _missing = 0;           ///< frames
};

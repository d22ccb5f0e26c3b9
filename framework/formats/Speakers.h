#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class QMSoundData;
class QMTrack;

// Files list the channels of all speakers one behind the other, and may say by a mask which speakers they are
// for; a document has a track for each pair of speakers, and one for each single one.

/// Which channels of a file become a track.
struct TrackChannels {
    int type = 0; ///< where the track is heard, as its "type" says
    std::vector<int> channels;
    /// Where in the file they were: the speakers by their bits in the mask, and for files without a mask 32 +
    /// the channel.
    std::vector<int> places;
};
std::vector<TrackChannels> tracksForSpeakers(uint32_t mask, int channels);
/// The mask of files that don't tell their speakers. 0: nobody agreed on any for that many channels.
uint32_t usualSpeakers(int channels);
/// By the mask of a file, or the usual speakers where it is 0.
std::vector<TrackChannels> tracksInFile(uint32_t mask, int channels);
/// Those behind the listener may as well be at the sides. Without a mask nothing speaks against it.
bool areUsualSpeakers(uint32_t mask, int channels);
/// For files without a mask that have pairs first, then the speakers of which there is one.
std::vector<TrackChannels> tracksInPairs(int channels);

/// A track remembers its places, so that it gets them again when it is saved.
std::shared_ptr<QMTrack> trackForChannels(const QMSoundData &data, const TrackChannels &channels);

/// Where the channels of tracks go in a file.
struct SpeakerOrder {
    uint32_t mask = 0;      ///< 0: not each track has speakers of its own
    std::vector<int> order; ///< the channel at each place, counted through all tracks
    bool kept = false;      ///< all lay side by side in a file, and do so again
};
SpeakerOrder speakersForTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks);

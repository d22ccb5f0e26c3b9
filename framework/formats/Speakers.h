#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class QMSoundData;
class QMTrack;

// Assigns the channels of files to tracks. A file contains the channels of all speakers one after the other,
// possibly with a mask that says which speakers they are for. A document has a track for each pair of
// speakers, and one for each single speaker.

/// The channels of a file that become one track.
struct TrackChannels {
    int type = 0; ///< the position of the track in the room, as its "type"
    std::vector<int> channels;
    /// The places of the channels in the file: the bits of their speakers in the mask, or 32 plus the channel
    /// in files without a mask.
    std::vector<int> places;
};
std::vector<TrackChannels> tracksForSpeakers(uint32_t mask, int channels);
/// Returns the mask for files that have none, or 0 if there is no convention for that number of channels.
uint32_t usualSpeakers(int channels);
/// Returns the tracks for the mask of a file. If the mask is 0, the usual speakers are assumed.
std::vector<TrackChannels> tracksInFile(uint32_t mask, int channels);
/// Returns whether the mask contains the usual speakers, which may be at the sides instead of at the back.
/// Returns true for a mask of 0.
bool areUsualSpeakers(uint32_t mask, int channels);
/// Returns the tracks of files without a mask that contain first the pairs of speakers and then the single
/// ones.
std::vector<TrackChannels> tracksInPairs(int channels);

/// Creates a track that remembers its places, so that it gets them again when it is saved.
std::shared_ptr<QMTrack> trackForChannels(const QMSoundData &data, const TrackChannels &channels);

/// The positions of the tracks' channels in a file.
struct SpeakerOrder {
    uint32_t mask = 0;      ///< 0 if not every track can have speakers of its own
    std::vector<int> order; ///< the channel at each position, counted through all tracks
    bool kept = false;      ///< the tracks were side by side in a file, and will be again
};
SpeakerOrder speakersForTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks);

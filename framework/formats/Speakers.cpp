#include "framework/formats/Speakers.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMUndoableMutableDictionary.h"

#include <algorithm>
#include <bit>
#include <numeric>

namespace {

using Places = std::vector<int>;

/// The speakers of one track. They are listed in the order in which a file's tracks are created; of a pair, a
/// file may contain only one.
struct Speakers {
    int type;
    Places places;
};
const Speakers All[] = {{0, {0, 1}}, {1, {4, 5}}, {0, {6, 7}}, {1, {9, 10}}, {0, {12, 14}}, {1, {15, 17}},
                        {2, {2}},    {7, {3}},    {5, {8}},    {6, {11}},    {2, {13}},     {5, {16}}};

constexpr uint32_t KnownSpeakers = 0x3FFFF;
constexpr int WithoutMask = 32;
constexpr int Centre = 6, Woofer = 7;
/// The value begins with the type that the track had in the file.
constexpr char PlacesKey[] = "QMFilePlaces";

/// Returns the type for a single speaker of a pair.
int typeOfHalf(const Speakers &pair, size_t half) { return (pair.type == 0 ? 0 : 3) + int(half); }

/// Returns all speakers that a track can have in a file with a mask, the preferred ones first.
std::vector<Speakers> choices() {
    std::vector<Speakers> choices(std::begin(All), std::end(All));
    for (const Speakers &speakers : All)
        for (size_t half = 0; speakers.places.size() == 2 && half < 2; half++)
            choices.push_back({typeOfHalf(speakers, half), {speakers.places[half]}});
    return choices;
}

int typeWithoutMask(int channel) {
    constexpr int Types[] = {0, 1, 3, 4, 6};
    return Types[std::clamp(channel, 0, 4)];
}

std::vector<TrackChannels> tracksWithoutMask(int channels) {
    if (channels == 1)
        return {{2, {0}, {}}};
    if (channels == 2)
        return {{0, {0, 1}, {}}};
    std::vector<TrackChannels> tracks;
    for (int channel = 0; channel < channels; channel++)
        tracks.push_back({typeWithoutMask(channel), {channel}, {WithoutMask + channel}});
    return tracks;
}

struct Track {
    int type;
    size_t channels;
    int typeInFile; ///< the type that it had in the original file
    Places places;  ///< first those in the original file, then those in the new one
};

uint32_t maskOf(const Places &places) {
    uint32_t mask = 0;
    for (const int place : places)
        mask |= place < WithoutMask ? 1U << place : 0;
    return mask;
}

/// Returns false if the user has changed the position of the track.
bool hasOriginalPosition(const Track &track) {
    return track.type == track.typeInFile && track.places.size() == track.channels;
}

/// Returns whether all tracks come from one file, or from files that can be combined.
bool keepPlaces(const std::vector<Track> &tracks) {
    Places all;
    for (const Track &track : tracks) {
        if (!hasOriginalPosition(track))
            return false;
        all.insert(all.end(), track.places.begin(), track.places.end());
    }
    std::ranges::sort(all);
    const bool masked = !all.empty() && all.front() < WithoutMask;
    return !all.empty() && std::ranges::adjacent_find(all) == all.end() &&
           masked == (all.back() < WithoutMask);
}

/// Gives a track speakers that no other track has. Returns false if there are none left.
bool giveSpeakers(Track &track, uint32_t &taken) {
    std::vector<Speakers> choices = ::choices();
    if (track.type == Centre)
        choices.insert(choices.begin(), {Centre, {2}}); // used if no other track is at the front centre
    for (const Speakers &choice : choices) {
        const uint32_t mask = maskOf(choice.places);
        if (choice.type != track.type || choice.places.size() != track.channels || taken & mask)
            continue;
        taken |= mask;
        track.places = choice.places;
        return true;
    }
    return false;
}

bool giveSpeakers(std::vector<Track> &tracks) {
    uint32_t taken = 0;
    for (const bool centres : {false, true})
        for (Track &track : tracks)
            if ((track.type == Centre) == centres && !giveSpeakers(track, taken))
                return false;
    return true;
}

} // namespace

std::vector<TrackChannels> tracksForSpeakers(uint32_t mask, int channels) {
    mask &= KnownSpeakers;
    if (std::popcount(mask) < channels)
        return tracksWithoutMask(channels);
    std::vector<TrackChannels> tracks;
    for (const Speakers &speakers : All) {
        TrackChannels track{speakers.type, {}, {}};
        for (size_t i = 0; i < speakers.places.size(); i++) {
            const uint32_t bit = 1U << speakers.places[i];
            const int channel = std::popcount(mask & (bit - 1));
            if (!(mask & bit) || channel >= channels)
                continue;
            track.channels.push_back(channel);
            track.places.push_back(speakers.places[i]);
            track.type = speakers.places.size() == 2 ? typeOfHalf(speakers, i) : speakers.type;
        }
        if (track.channels.size() == 2)
            track.type = speakers.type;
        if (!track.channels.empty())
            tracks.push_back(std::move(track));
    }
    return tracks;
}

uint32_t usualSpeakers(int channels) {
    constexpr uint32_t Masks[] = {0, 0x4, 0x3, 0x7, 0x33, 0x37, 0x3F, 0x70F, 0x63F};
    return channels > 0 && size_t(channels) < std::size(Masks) ? Masks[channels] : 0;
}

std::vector<TrackChannels> tracksInFile(uint32_t mask, int channels) {
    return tracksForSpeakers(mask ? mask : usualSpeakers(channels), channels);
}

bool areUsualSpeakers(uint32_t mask, int channels) {
    constexpr uint32_t Back = 0x30, Sides = 0x600;
    const uint32_t usual = usualSpeakers(channels);
    return mask == 0 || mask == usual || (!(mask & Back) && (mask & ~Sides) + (mask & Sides) / 32 == usual);
}

std::vector<TrackChannels> tracksInPairs(int channels) {
    if (channels < 3)
        return tracksWithoutMask(channels);
    std::vector<TrackChannels> tracks;
    const int paired = channels == 6 ? 4 : channels / 2 * 2;
    for (int channel = 0; channel < channels;) {
        TrackChannels track;
        const int width = channel < paired ? 2 : 1;
        track.type = width == 2 ? std::min(channel, 1) : channel == 5 ? Woofer : Centre;
        for (const int end = channel + width; channel < end; channel++) {
            track.channels.push_back(channel);
            track.places.push_back(WithoutMask + channel);
        }
        tracks.push_back(track);
    }
    return tracks;
}

std::shared_ptr<QMTrack> trackForChannels(const QMSoundData &data, const TrackChannels &channels) {
    const auto track = QMTrack::trackForSound(QMSound::soundWithData(data));
    track->metadata()->setValue("type", channels.type);
    if (channels.places.empty())
        return track;
    QVariantList places = {qint64(channels.type)};
    for (const int place : channels.places)
        places.push_back(qint64(place));
    track->metadata()->setValue(PlacesKey, places);
    return track;
}

SpeakerOrder speakersForTracks(const std::vector<std::shared_ptr<QMTrack>> &documentTracks) {
    std::vector<Track> tracks;
    for (const auto &track : documentTracks) {
        const QVariantList places = track->metadata()->value(PlacesKey).toList();
        tracks.push_back(
            {track->type(), size_t(track->sound()->quality().channels()), places.value(0).toInt(), {}});
        for (const QVariant &place : places.mid(1))
            tracks.back().places.push_back(std::max(place.toInt(), 0));
    }
    SpeakerOrder result;
    result.kept = keepPlaces(tracks);
    const bool given = result.kept || giveSpeakers(tracks);

    Places places; // the stable sort keeps the order of equal ones
    for (const Track &track : tracks) {
        for (size_t i = 0; i < track.channels; i++)
            places.push_back(given ? track.places[i] : 0);
        result.mask |= given ? maskOf(track.places) : 0;
    }
    result.order.resize(places.size());
    std::iota(result.order.begin(), result.order.end(), 0);
    std::ranges::stable_sort(result.order, {}, [&](int channel) { return places[size_t(channel)]; });
    return result;
}

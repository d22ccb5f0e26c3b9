/*
 * Mixes sources by reading a block from each in parallel and then adding the blocks up. For
 * tracks, mixTracks builds the inputs: a reader with the track's volumes, converted to the common
 * format, and the speakers for the track's type. After start(), each call of retrieveData moves
 * all voices on by the same number of frames, which keeps them aligned. Length and errors are
 * gathered from the inputs: the longest one sets the length, and an error in one ends the mix.
 */
#include "framework/playback/QMMixerSource.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackVolumeReader.h"
#include "framework/sources/QMAudioConverter.h"
#include "platform/events/Threads.h"

#include <algorithm>
#include <cmath>

using platform::AudioBuffers;
using platform::StreamDescription;

// Both the size of the block of a voice and the most that one call returns: a caller that wants
// 100,000 frames gets at most 32,768 and has to ask again.
static constexpr int64_t BlockFrames = 32'768;

QMMixerSource::QMMixerSource(const StreamDescription &format, const std::vector<Input> &inputs) :
    _format(format) {
    for (const Input &input : inputs)
        _voices.push_back({input, platform::AudioBlock(input.source->format(), BlockFrames)});
}

std::shared_ptr<QMMixerSource> QMMixerSource::mixTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks) {
    // There must be at least one track, because the last one determines the rate and the type to
    // compare with.
    const QMTrack &last = *tracks.back();
    const bool mono = std::all_of(tracks.begin(), tracks.end(), [&](const auto &track) {
        return track->sound()->quality().channels() == 1 && track->type() == last.type();
    });
    return mixTracks(tracks, mono ? 1 : 2);
}

/// Returns the end of a track in seconds on the timeline.
static double endOf(const QMTrack &track) {
    // Offset and length are in frames of the track's own rate, so tracks can be compared only in
    // seconds: offset 44,100 and length 88,200 at 44,100 Hz end at 3.
    return double(track.offset() + track.sound()->length()) / track.sound()->quality().rate();
}

std::shared_ptr<QMMixerSource> QMMixerSource::mixTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks,
                                                        int channels) {
    double end = 0;
    for (const auto &track : tracks)
        end = std::max(end, endOf(*track));
    const StreamDescription format =
        StreamDescription::native(tracks.back()->sound()->quality().rate(), channels);
    std::vector<Input> inputs;
    for (const auto &track : tracks) {
        // The range is in the track's own frames. With effects, it extends to the latest end of
        // all tracks: 3 seconds at 44,100 Hz are 132,300 frames. Without, it ends with the sound,
        // or at 0 if a negative offset puts the whole sound before the beginning.
        const QMSoundQuality quality = track->sound()->quality();
        // A track with effects continues behind its end, because of echoes.
        const QMSoundSelection range(0, track->effects().empty()
                                            ? std::max<int64_t>(track->offset() + track->sound()->length(), 0)
                                            : std::llround(end * quality.rate()));
        const auto reader =
            std::make_shared<QMTrackVolumeReader>(track, range, channels, QMTrackVolumeReader::AsHeard);
        inputs.push_back({QMAudioConverter::convertedTo(format, reader),
                          QMSpeakers::forType(track->type(), quality.channels(), channels)});
    }
    return std::make_shared<QMMixerSource>(format, inputs);
}

void QMMixerSource::start() {
    _position = 0;
    for (const Voice &voice : _voices)
        voice.input.source->start();
}

void QMMixerSource::stop() {
    for (const Voice &voice : _voices)
        voice.input.source->stop();
}

/// Adds both sides of a source to their output channels. If these are the same, only the left side is used.
static void add(const AudioBuffers &from, const QMSpeakers &speakers, const AudioBuffers &to,
                int64_t frames) {
    const auto addChannel = [&](int channel, int output) {
        // A source with a single buffer supplies it for the right side too.
        const float *samples = from.samples<float>(std::min(channel, from.count() - 1));
        float *sum = to.samples<float>(output);
        for (int64_t i = 0; i < frames; i++)
            sum[i] += samples[i];
    };
    addChannel(0, speakers.left);
    if (speakers.right != speakers.left)
        addChannel(1, speakers.right);
}

bool QMMixerSource::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    const int64_t wanted = std::min(frames, BlockFrames);
    // Each task touches nothing but its own voice, so no lock is needed. The adding happens
    // afterwards on one thread, because voices share the output buffers.
    platform::parallel(int(_voices.size()), [&](int i) {
        Voice &voice = _voices[size_t(i)];
        voice.frames = voice.input.source->retrieveAll(voice.block.buffers(), wanted);
    });
    frames = 0;
    // If one voice has 32,768 frames and another ends after 1000, the block has 32,768, and the
    // second voice adds to the first 1000.
    for (const Voice &voice : _voices)
        frames = std::max(frames, voice.frames);
    // The buffers must be zero first, since add() sums into them. The length is in bytes for one
    // channel.
    buffers.silence(0, frames * int64_t(sizeof(float)));
    for (const Voice &voice : _voices)
        add(voice.block.buffers(), voice.input.speakers, buffers, voice.frames);
    _position += frames;
    // An error ends the mix even if other voices still delivered frames.
    return frames > 0 && !error();
}

std::optional<platform::Error> QMMixerSource::error() const {
    for (const Voice &voice : _voices)
        if (const auto error = voice.input.source->error())
            return error;
    return {};
}

int64_t QMMixerSource::approximateFrames() const {
    int64_t most = 0;
    for (const Voice &voice : _voices)
        most = std::max(most, voice.input.source->approximateFrames());
    return most;
}

double QMMixerSource::approximatePos() const {
    const int64_t frames = approximateFrames();
    // The length is an estimate, so the position can pass it; the result stays at 1 then. An
    // unknown length gives 0 instead of a division by zero.
    return frames > 0 ? std::min(double(_position) / double(frames), 1.0) : 0;
}

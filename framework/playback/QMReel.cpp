#include "framework/playback/QMReel.h"

#include "framework/model/QMTrack.h"
#include "framework/playback/QMSpeakers.h"

#include <thread>

using platform::AudioBuffers;
using platform::StreamDescription;

std::pair<float, float> QMVoice::gainsAt(int64_t position) const {
    const int64_t frame = scaledPosition(position, scale) - offset;
    return QMTrack::volumesFor(valueOfCurve(volumes, frame, 1), valueOfCurve(pannings, frame, 0));
}

QMReel::QMReel(int number, const std::shared_ptr<QMAudioSource> &source, int64_t ahead,
               const QMPlayRange &range, const Voices &voices, std::optional<int64_t> goesOnAfter) :
    _number(number),
    _range(range),
    _goesOnAfter(goesOnAfter),
    _buffer(source, ahead),
    _voices(std::make_unique<const Voices>(voices)),
    _read(source->format(), MostFrames),
    _voice(StreamDescription::native(source->format().rate, 2), MostFrames) {
    for (const QMVoice &voice : voices) {
        const auto [left, right] = voice.gainsAt(range.from);
        _gains.push_back({voice.left, voice.right, {left * voice.left, right * voice.right}});
    }
}

void QMReel::start(const std::atomic<int64_t> &framesOfAll) {
    using namespace std::chrono_literals;
    _buffer.start();
    // Opening the effects may take longer than the sound in the buffer lasts.
    while (_goesOnAfter && _played < framesOfAll - *_goesOnAfter) {
        skip(framesOfAll - *_goesOnAfter - _played);
        if (!_buffer.moreToCome())
            break;
        std::this_thread::sleep_for(1ms);
    }
    // Otherwise the device might be faster than a hard disk at the beginning.
    for (int wait = 0; wait < 1000 && !_buffer.isFilled(); wait++)
        std::this_thread::sleep_for(1ms);
}

void QMReel::setVoices(const Voices &voices) { _voices.publish(std::make_unique<const Voices>(voices)); }

int64_t QMReel::play(const AudioBuffers &speakers, int64_t frames, int layout) {
    frames = std::min(frames, MostFrames);
    speakers.silence(0, frames * int64_t(sizeof(float)));
    if (_length < 0) {
        const int64_t asked = frames;
        if (!_buffer.retrieveData(_read.buffers(), frames)) {
            if (_buffer.moreToCome())
                return 0;
            _length = _played;
            frames = asked;
        }
    }
    if (_length < 0)
        _voices.read([&](const Voices &voices) {
            for (size_t i = 0; i < voices.size(); i++)
                mix(voices[i], i, speakers, frames, layout);
        });
    _played += frames;
    return frames;
}

void QMReel::skip(int64_t frames) {
    const int64_t end = _played + frames;
    for (int64_t part = 0; _played < end; _played += part) {
        part = std::min(end - _played, MostFrames);
        if (!_buffer.retrieveData(_read.buffers(), part))
            return;
    }
}

/// Limits the change of a gain, so that a fader or a switch that jumps is heard as a fade of at most ten
/// milliseconds.
static float closer(float gain, float wanted) {
    constexpr float Most = 0.25F;
    return gain + std::clamp(wanted - gain, -Most, Most);
}

static void addFading(const float *from, float first, float last, float *to, int64_t frames) {
    const float step = (last - first) / float(frames);
    for (int64_t i = 0; i < frames; i++)
        to[i] += from[i] * (first + step * float(i));
}

void QMReel::mix(const QMVoice &voice, size_t index, const AudioBuffers &speakers, int64_t frames,
                 int layout) {
    const size_t channels = 2 * _gains.size();
    for (size_t side = 0; side < 2; side++) {
        const float *from = _read.buffers().samples<float>(0) + 2 * index + side;
        float *to = _voice.buffers().samples<float>(int(side));
        for (int64_t i = 0; i < frames; i++)
            to[i] = from[size_t(i) * channels];
    }

    Gains &gains = _gains[index];
    gains.left = closer(gains.left, voice.left);
    gains.right = closer(gains.right, voice.right);
    const auto [left, right] = voice.gainsAt(_range.positionAfter(_played + frames));
    const std::pair<float, float> next = {left * gains.left, right * gains.right};
    const QMSpeakers places = QMSpeakers::forType(voice.type, voice.channels, layout);
    addFading(_voice.buffers().samples<float>(0), gains.last.first, next.first,
              speakers.samples<float>(places.left), frames);
    if (places.right != places.left)
        addFading(_voice.buffers().samples<float>(1), gains.last.second, next.second,
                  speakers.samples<float>(places.right), frames);
    gains.last = next;
}

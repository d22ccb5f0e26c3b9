#include "framework/playback/QMPlayedSound.h"

#include "framework/playback/QMPlaybackListener.h"

static constexpr int64_t PortionFrames = 1024;

void QMPlayedSound::push(const platform::AudioBuffers &buffers, int64_t frames, double rate) {
    _rate = rate;
    _ring.write(buffers, frames);
}

void QMPlayedSound::deliverTo(QMPlaybackListener &listener) {
    const platform::AudioBlock block(platform::StreamDescription::native(0, 2), PortionFrames);
    double rate = 0;
    while (const int64_t frames = _ring.readWaiting(block.buffers(), PortionFrames)) {
        const double now = _rate;
        const bool begins = rate == 0, changes = !begins && rate != now;
        if (changes)
            _ring.flush(); // the ring doesn't store which frames have which rate
        if (begins || changes)
            listener.setPlaybackRate(rate = now);
        if (begins)
            listener.startPushing();
        if (!changes)
            listener.pushData(block.buffers(), frames);
    }
    if (rate != 0)
        listener.stopPushing();
}

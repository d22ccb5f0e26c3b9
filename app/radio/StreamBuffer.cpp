#include "app/radio/StreamBuffer.h"

#include <algorithm>

void StreamBuffer::add(const float *samples, int64_t frames, double rate) {
    const std::lock_guard lock(_mutex);
    _pieces.push_back({{samples, samples + 2 * frames}, rate, std::exchange(_next, {})});
    _seconds += double(frames) / rate;
}

void StreamBuffer::addTitle(const QString &title) {
    const std::lock_guard lock(_mutex);
    _next.title = title;
}

void StreamBuffer::addGap() {
    const std::lock_guard lock(_mutex);
    _next.isAfterGap = true;
}

double StreamBuffer::seconds() const {
    const std::lock_guard lock(_mutex);
    return _seconds;
}

StreamBuffer::Turn StreamBuffer::take(const platform::AudioBuffers &to, int64_t most) {
    const std::lock_guard lock(_mutex);
    Turn turn;
    while (turn.frames < most && !_pieces.empty()) {
        Piece &piece = _pieces.front();
        const bool isMarked = piece.begin.isAfterGap || piece.begin.title;
        if (turn.frames > 0 && (isMarked || piece.rate != turn.rate))
            break;
        if (isMarked)
            turn.begin = std::exchange(piece.begin, {});
        turn.rate = piece.rate;
        const auto frames = std::min(most - turn.frames, int64_t(piece.samples.size() - piece.taken) / 2);
        const float *from = piece.samples.data() + piece.taken;
        for (int side = 0; side < 2; side++)
            for (int64_t i = 0; i < frames; i++)
                to.samples<float>(side)[turn.frames + i] = from[2 * i + side];
        turn.frames += frames;
        piece.taken += size_t(2 * frames);
        if (piece.taken == piece.samples.size())
            _pieces.pop_front();
    }
    _seconds = _pieces.empty() ? 0 : _seconds - double(turn.frames) / turn.rate;
    return turn;
}

#include "app/effects/QMEchoEffect.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>
#include <limits>

static constexpr double LineSeconds = 1.01; // longer than the greatest delay

QMEcho::QMEcho(const QVariantMap &settings) :
    level(settings["level"].toFloat()),
    seconds(std::clamp(settings["delay"].toDouble(), 0.0, 1000.0) / 1000) {}

QMEchoEffect::QMEchoEffect(const QMEcho &echo) : QMLiveEffect(echo), _echo(echo) {
    setEffectName(QCoreApplication::translate("QMEchoEffect", "Echo"));
}

void QMEchoEffect::start() {
    QMLiveEffect::start();
    _echo = SmoothChange(settings());
    _lines.assign(format().channels, Line(size_t(format().rate * LineSeconds)));
    _place = 0;
}

/// Returns the delay in frames. A delay of 0 stands for the longest possible one.
int64_t QMEchoEffect::delay(const QMEcho &echo) const {
    const int64_t frames = std::llround(echo.seconds * format().rate);
    return frames > 0 ? frames : int64_t(_lines.front().size());
}

int64_t QMEchoEffect::repeated(const QMEcho &echo) const {
    const auto size = int64_t(_lines.front().size());
    return (_place + size - delay(echo)) % size;
}

/// Returns how many frames can be processed at once. None of them repeats another one, no line ends, and
/// either all or none of them are repeated.
int64_t QMEchoEffect::framesAtOnce(int64_t position) const {
    const auto size = int64_t(_lines.front().size());
    const int64_t end = length() - _tail;
    const int64_t others = position < 0     ? -position
                           : position < end ? end - position
                                            : std::numeric_limits<int64_t>::max();
    return std::min({others, size - _place, size - repeated(_echo.before()), size - repeated(_echo.now()),
                     delay(_echo.before()), delay(_echo.now())});
}

void QMEchoEffect::transformChannel(float *samples, Line &line, int64_t frames, bool isRepeated) {
    const float *before = &line[size_t(repeated(_echo.before()))],
                *now = &line[size_t(repeated(_echo.now()))];
    float *next = &line[size_t(_place)];
    for (int64_t i = 0; i < frames; i++) {
        const float share = _echo.share(i);
        const float echo =
            (1 - share) * _echo.before().level * before[i] + share * _echo.now().level * now[i];
        samples[i] += echo;
        next[i] = isRepeated ? samples[i] : echo;
    }
}

void QMEchoEffect::transformRange(const platform::AudioBuffers &buffers, int64_t position, int64_t frames) {
    _echo.follow(settings());
    for (int64_t done = 0, count = 0; done < frames; done += count) {
        const int64_t now = position + done;
        count = std::min(frames - done, framesAtOnce(now));
        for (int channel = 0; channel < buffers.count(); channel++)
            transformChannel(buffers.samples<float>(channel) + done, _lines[size_t(channel)], count,
                             now >= 0 && now < length() - _tail);
        _place = (_place + count) % int64_t(_lines.front().size());
        _echo.advance(count);
    }
}

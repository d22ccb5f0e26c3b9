#include "app/effects/QMEchoEffect.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>

static constexpr double LineSeconds = 1.01; // more than the longest delay
static constexpr double EdgeSeconds = 0.01;

QMEcho::QMEcho(const QVariantMap &settings) :
    level(settings["level"].toFloat()),
    seconds(std::clamp(settings["delay"].toDouble(), 0.0, 1000.0) / 1000) {}

QMEchoEffect::QMEchoEffect(const QMEcho &echo) : QMLiveEffect(echo), _echo(echo) {
    setEffectName(QCoreApplication::translate("QMEchoEffect", "Echo"));
}

int64_t QMEchoEffect::context(double rate) const { return std::llround(EdgeSeconds * rate); }

void QMEchoEffect::start() {
    QMLiveEffect::start();
    _edge = float(std::max<int64_t>(context(format().rate), 1));
    _echo = SmoothChange(settings());
    _lines.assign(format().channels, Line(size_t(format().rate * LineSeconds)));
    _place = 0;
}

/// Without a time in between, it takes as long as can be.
int64_t QMEchoEffect::delay(const QMEcho &echo) const {
    const int64_t frames = std::llround(echo.seconds * format().rate);
    return frames > 0 ? frames : int64_t(_lines.front().size());
}

int64_t QMEchoEffect::repeated(const QMEcho &echo) const {
    const auto size = int64_t(_lines.front().size());
    return (_place + size - delay(echo)) % size;
}

/// So few that none repeats another and no line ends.
int64_t QMEchoEffect::framesAtOnce() const {
    const auto size = int64_t(_lines.front().size());
    return std::min({size - _place, size - repeated(_echo.before()), size - repeated(_echo.now()),
                     delay(_echo.before()), delay(_echo.now())});
}

float QMEchoEffect::repeatedShare(int64_t position) const {
    const int64_t outside = std::max(-position, position + 1 - (length() - _tail));
    return std::clamp(1 - float(outside) / _edge, 0.0F, 1.0F);
}

void QMEchoEffect::transformChannel(float *samples, Line &line, int64_t position, int64_t frames) {
    const float *before = &line[size_t(repeated(_echo.before()))],
                *now = &line[size_t(repeated(_echo.now()))];
    float *next = &line[size_t(_place)];
    for (int64_t i = 0; i < frames; i++) {
        const float share = _echo.share(i);
        const float echo =
            (1 - share) * _echo.before().level * before[i] + share * _echo.now().level * now[i];
        next[i] = echo + repeatedShare(position + i) * samples[i];
        samples[i] += echo;
    }
}

void QMEchoEffect::transformRange(const platform::AudioBuffers &buffers, int64_t position, int64_t frames) {
    _echo.follow(settings());
    for (int64_t done = 0, count = 0; done < frames; done += count) {
        count = std::min(frames - done, framesAtOnce());
        for (int channel = 0; channel < buffers.count(); channel++)
            transformChannel(buffers.samples<float>(channel) + done, _lines[size_t(channel)], position + done,
                             count);
        _place = (_place + count) % int64_t(_lines.front().size());
        _echo.advance(count);
    }
}

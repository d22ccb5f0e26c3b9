#pragma once

#include "framework/effects/QMRangeTransformer.h"
#include "framework/effects/SmoothChange.h"
#include "framework/sources/QMLiveEffect.h"

#include <QVariantMap>
#include <vector>

struct QMEcho {
    float level;    ///< the level of each repetition, compared with the previous one
    double seconds; ///< between two repetitions

    /// Reads "level", and "delay" in milliseconds, which is limited to 1000.
    explicit QMEcho(const QVariantMap &settings);
    bool operator==(const QMEcho &) const = default;
};

/// Repeats the sound of its range again and again, more quietly each time.
class QMEchoEffect : public QMLiveEffect<QMEcho, QMRangeTransformer> {
public:
    explicit QMEchoEffect(const QMEcho &echo);

    /// Sets the number of frames at the end of the range that aren't repeated. Earlier echoes fade away
    /// there.
    void setTail(int64_t frames) { _tail = frames; }

    void start() override;

protected:
    void transformRange(const platform::AudioBuffers &buffers, int64_t position, int64_t frames) override;

private:
    using Line = std::vector<float>;

    int64_t delay(const QMEcho &echo) const;
    /// Returns the index in the lines of the sound that is repeated now.
    int64_t repeated(const QMEcho &echo) const;
    int64_t framesAtOnce(int64_t position) const;
    void transformChannel(float *samples, Line &line, int64_t frames, bool isRepeated);

    int64_t _tail = 0;
    SmoothChange<QMEcho> _echo;
    std::vector<Line> _lines; ///< the last second of each channel, including its echoes
    int64_t _place = 0;       ///< the index in the lines for the next frame
};

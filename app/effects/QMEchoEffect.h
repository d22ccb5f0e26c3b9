#pragma once

#include "framework/effects/QMRangeTransformer.h"
#include "framework/effects/SmoothChange.h"
#include "framework/sources/QMLiveEffect.h"

#include <QVariantMap>
#include <vector>

struct QMEcho {
    float level;    ///< of each repetition, in comparison with the one before
    double seconds; ///< between two

    /// "level", and "delay" in milliseconds, of which more than 1000 count as 1000.
    explicit QMEcho(const QVariantMap &settings);
    bool operator==(const QMEcho &) const = default;
};

/// Repeats the sound of its range again and again, each time quieter.
class QMEchoEffect : public QMLiveEffect<QMEcho, QMRangeTransformer> {
public:
    explicit QMEchoEffect(const QMEcho &echo);

    /// So many frames at the end of the range aren't repeated: what came before fades away over them.
    void setTail(int64_t frames) { _tail = frames; }

    void start() override;

protected:
    void transformRange(const platform::AudioBuffers &buffers, int64_t position, int64_t frames) override;

private:
    using Line = std::vector<float>;

    int64_t delay(const QMEcho &echo) const;
    /// The place in the lines where the sound lies that is heard again now.
    int64_t repeated(const QMEcho &echo) const;
    int64_t framesAtOnce(int64_t position) const;
    void transformChannel(float *samples, Line &line, int64_t frames, bool isRepeated);

    int64_t _tail = 0;
    SmoothChange<QMEcho> _echo;
    std::vector<Line> _lines; ///< the last second of each channel, as it is to be repeated
    int64_t _place = 0;       ///< in the lines, of the next frame
};

#pragma once

#include "framework/sources/QMFloatTransformer.h"

#include <QVariantMap>

/// Makes sound louder or quieter, at once or, at both ends of the range, over a time.
class QMAmplifyEffect : public QMFloatTransformer {
public:
    explicit QMAmplifyEffect(double factor) : _factor(factor) {}
    /// "level" is the factor; with "fading" it is reached in "duration" seconds, on a straight line or, with
    /// another "type" than 0, smoothly. A length of 0: it doesn't end.
    QMAmplifyEffect(const QVariantMap &settings, int64_t length);

    void setSelection(const QMSoundSelection &selection) override;
    void setMargins(int64_t before, int64_t after) override;
    void start() override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    double gainAt(int64_t frame) const;

    double _factor;
    double _seconds = 0;
    bool _smooth = false;
    int64_t _total = 0;
    int64_t _before = 0;   ///< frames that come before the range
    int64_t _fading = 0;   ///< frames, once it has started
    int64_t _position = 0; ///< in the range
};

#include "app/repair/QMRepairSource.h"

#include "framework/dsp/Interpolation.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <algorithm>

int64_t QMRepairSource::context(double) const { return interpolationContext(_frames); }

void QMRepairSource::setMargins(int64_t before, int64_t after) {
    _before = before;
    _after = after;
}

void QMRepairSource::start() {
    QMFloatTransformer::start();
    _sound = {};
    _given = 0;
}

/// The first call reads all of the sound, because the repair also needs the part after the gap.
bool QMRepairSource::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    if (_sound.frames() == 0) {
        _sound = platform::AudioBlock(format(), _before + _frames + _after);
        int64_t came = input().retrieveAll(_sound.buffers(), _sound.frames());
        transform(_sound.buffers(), came);
    }
    const auto bytes = int64_t(sizeof(float));
    frames = std::min(frames, _sound.frames() - _given);
    buffers.copyFrom(_sound.buffers().after(_given * bytes), frames * bytes);
    _given += frames;
    return frames > 0;
}

void QMRepairSource::transformData(const platform::AudioBuffers &buffers, int64_t &frames) {
    const QMSoundSelection channels(0, 0, _channels);
    _isTooShort = false;
    for (int channel = 0; channel < buffers.count(); channel++)
        if (channels.channelSelected(channel))
            _isTooShort |=
                !interpolate({buffers.samples<float>(channel), size_t(frames)}, _before, _before + _frames);
}

std::optional<platform::Error> QMRepairSource::error() const {
    if (_isTooShort)
        return platform::errorWithText(
            QCoreApplication::translate("QMRepairSource", "The sound is too short."));
    return QMFloatTransformer::error();
}

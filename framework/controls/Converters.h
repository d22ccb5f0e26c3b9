#pragma once

#include <QVariant>
#include <functional>

/// The rate and the tempo at which positions are shown, as QMSoundUnitManager takes them.
struct QMTimeBase {
    double rate = 44100;
    double tempo = 0;
};

/// Makes the converters known that forms name for times and rates (see platform::Binder):
///
///     QMSelectionTransformer    a position in the current track, in frames, as time
///     QMPositionTransformer     the same with a rate and a tempo of its own: a map of "pos", "rate", "bpm"
///     QMSamplerateTransformer   a sample rate to record with; it may be typed with "Hz"
///     QMStoredSamplerate        the same for sounds that exist, which can have lower ones
///     QMDisplayFormat           a format of times that makes sense
///
/// The editor calls this before it opens its first window.
void addConverters(const std::function<QMTimeBase()> &currentTrack);

/// What "QMStoredSamplerate" takes: "44100 Hz", too. Not valid: no sound has that rate.
QVariant rateFromText(const QVariant &entered);

#pragma once

#include <QVariant>
#include <functional>

/// The rate and the tempo for showing positions, in the form that QMSoundUnitManager takes.
struct QMTimeBase {
    double rate = 44100;
    double tempo = 0;
};

/// Registers the converters for times and rates that forms use (see platform::Binder):
///
///     QMSelectionTransformer    a position in the current track, in frames, as time
///     QMPositionTransformer     the same with a rate and a tempo of its own: a map of "pos", "rate", "bpm"
///     QMSamplerateTransformer   a sample rate to record with; it may be typed with "Hz"
///     QMStoredSamplerate        the same for sounds that exist, which can have lower ones
///     QMDisplayFormat           a format of times that makes sense
///     QMHalf                    half of a number: cross-fades last half as long as "QMOverlapLength"
///
/// The editor calls this before it opens its first window.
void addConverters(const std::function<QMTimeBase()> &currentTrack);

/// Converts an entry as "QMStoredSamplerate" does: also "44100 Hz". Returns an invalid value if no sound can
/// have that rate.
QVariant rateFromText(const QVariant &entered);

#pragma once

#include "platform/desktop/Settings.h"

/// The settings of "Change Pitch and Speed", of which several say the same in other words: when one changes,
/// the others follow.
///
///     pitch          semitones
///     pitchDisplay   the same as text; in percent where "semitones" is off
///     speed          percent
///     logspeed       the same in octaves
///     lock           pitch and speed go together, as those of a tape do
///     quality        0: quick, 1: best
class QMSoundTouchSettings : public platform::DictionarySettings {
public:
    static const QVariantMap defaults;
    /// What QMTimePitch takes, and the way back.
    static QVariantMap parameters(const QVariantMap &settings);
    static QVariantMap forParameters(const QVariantMap &parameters);

    void setValue(const QString &key, const QVariant &value) override;
    void reset(); ///< pitch and speed

private:
    void setPitchAndSpeed(double semitones, double octaves);
};

#pragma once

#include "platform/desktop/Settings.h"

/// The settings of "Change Pitch and Speed". Several of them express the same value in different units. When
/// one changes, the others follow.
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
    /// Convert the settings to the parameters of QMTimePitch, and back.
    static QVariantMap parameters(const QVariantMap &settings);
    static QVariantMap forParameters(const QVariantMap &parameters);

    void setValue(const QString &key, const QVariant &value) override;
    void reset(); ///< resets pitch and speed

private:
    void setPitchAndSpeed(double semitones, double octaves);
};

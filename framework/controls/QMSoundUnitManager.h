#pragma once

#include <QCoreApplication>
#include <QString>
#include <cstdint>
#include <optional>

/// Converts lengths and positions to and from text: in seconds, beats or frames, in the fields of the chosen
/// format (see UnitFormat). Main thread only.
///
/// Rates are frames a second, tempos beats a minute; a tempo below 10 stands for the default one.
class QMSoundUnitManager {
    Q_DECLARE_TR_FUNCTIONS(QMSoundUnitManager)
public:
    static QString stringForLength(int64_t frames, double rate, double tempo);
    /// Uses another format than the chosen one, and returns "invalid" if that format makes no sense.
    static QString stringForLength(int64_t frames, double rate, double tempo, const QString &format);

    /// Returns the length to the nearest frame, or no value if the text makes no sense. A text that matches
    /// the format is read by it, any other as people type lengths (see TypedLength.h).
    static std::optional<int64_t> lengthForString(const QString &text, double rate, double tempo);
    /// Returns examples of what can be typed, for the user whose entry was refused.
    static QString typingHelp();

    struct Ticks {
        double spacing; ///< in frames
        int subdivisions;
    };
    /// Returns where a ruler has its ticks: at round numbers of the unit, about wanted frames apart.
    static Ticks scaleSpacings(double wanted, double rate, double tempo);
    /// Returns the label of a tick, as short as the spacing allows.
    static QString labelForTick(double frames, double spacing, double rate, double tempo);
};

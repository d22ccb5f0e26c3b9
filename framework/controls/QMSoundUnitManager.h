#pragma once

#include <QCoreApplication>
#include <QString>
#include <cstdint>
#include <optional>

/// Lengths and positions as the user reads and types them: in seconds, beats or frames, in the fields of the
/// chosen format (see UnitFormat). The main thread's.
///
/// Rates are frames a second, tempos beats a minute; a tempo below 10 stands for the default one.
class QMSoundUnitManager {
    Q_DECLARE_TR_FUNCTIONS(QMSoundUnitManager)
public:
    static QString stringForLength(int64_t frames, double rate, double tempo);
    /// In another format than the chosen one; "invalid" when that makes no sense.
    static QString stringForLength(int64_t frames, double rate, double tempo, const QString &format);

    /// To the nearest frame. A text that fills the format is read as such, any other as people type it (see
    /// TypedLength.h). None: it makes no sense.
    static std::optional<int64_t> lengthForString(const QString &text, double rate, double tempo);
    /// What to tell somebody who typed something else.
    static QString typingHelp();

    struct Ticks {
        double spacing; ///< in frames
        int subdivisions;
    };
    /// Where a ruler has its ticks: at round numbers of the unit, about that many frames apart.
    static Ticks scaleSpacings(double wanted, double rate, double tempo);
    /// What stands at a tick, as short as the spacing allows.
    static QString labelForTick(double frames, double spacing, double rate, double tempo);
};

/*
 * Registers, under fixed names, functions that turn stored values into shown ones and typed text
 * into stored values. The functions for text return an invalid QVariant if they reject it. Lengths
 * depend on the rate and tempo of the current track, while a position brings its own in a map.
 */
#include "framework/controls/Converters.h"

#include "framework/controls/QMSoundUnitManager.h"
#include "framework/controls/UnitFormat.h"
#include "platform/base/Numbers.h"
#include "platform/desktop/Binder.h"

#include <QCoreApplication>
#include <cmath>

QVariant rateFromText(const QVariant &entered) {
    const QString text = entered.toString().remove("Hz", Qt::CaseInsensitive).trimmed();
    const double rate = platform::typedNumber(text, true).value_or(0);
    constexpr double Highest = 512000; // a higher rate must be a typing error
    // Text that isn't a number has become 0 and fails the first test. Fractions are refused, not
    // rounded.
    return rate >= 1 && rate <= Highest && rate == std::floor(rate) ? qint64(rate) : QVariant();
}

static QVariant positionAsText(const QVariant &value) {
    if (!value.isValid())
        return {};
    const QVariantMap position = value.toMap();
    return QMSoundUnitManager::stringForLength(position["pos"].toLongLong(), position["rate"].toDouble(),
                                               position["bpm"].toDouble());
}

// UnitFormat only judges the text; what is stored is the text as it was typed.
static QVariant asTimeFormat(const QVariant &entered) {
    return UnitFormat(entered.toString()).isValid() ? entered : QVariant();
}

void addConverters(const std::function<QMTimeBase()> &currentTrack) {
    // Each conversion asks for the track again, because its rate and tempo may change after the
    // registration. The lambdas hold their own copy of the function, as they outlive this call.
    const auto shown = [currentTrack](const QVariant &frames) {
        const QMTimeBase base = currentTrack();
        return frames.isValid()
                   ? QMSoundUnitManager::stringForLength(frames.toLongLong(), base.rate, base.tempo)
                   : QVariant();
    };
    const auto entered = [currentTrack](const QVariant &text) {
        const QMTimeBase base = currentTrack();
        const auto frames = QMSoundUnitManager::lengthForString(text.toString(), base.rate, base.tempo);
        return frames ? qint64(*frames) : QVariant();
    };
    platform::addConverter("QMSelectionTransformer", {shown, entered, &QMSoundUnitManager::typingHelp});
    platform::addConverter("QMPositionTransformer", {positionAsText, {}});
    const auto rateHelp = [] {
        return QCoreApplication::translate("Converters", "Type a number such as 44100.");
    };
    const auto recorded = [](const QVariant &text) {
        constexpr qint64 Lowest = 500; // at lower rates, inputs deliver their sound too late
        const QVariant rate = rateFromText(text);
        // A rejected rate is invalid and converts to 0, so this test covers it too. Typing 300
        // fails here, but is accepted for QMStoredSamplerate.
        return rate.toLongLong() >= Lowest ? rate : QVariant();
    };
    platform::addConverter("QMSamplerateTransformer", {{}, recorded, rateHelp});
    platform::addConverter("QMStoredSamplerate", {{}, rateFromText, rateHelp});
    const auto formatHelp = [] {
        return QCoreApplication::translate("Converters",
                                           "Type parts such as |60:2| for minutes and |1:2| for seconds.");
    };
    platform::addConverter("QMDisplayFormat", {{}, asTimeFormat, formatHelp});
    // A stored 80 is shown as 40, and 40 typed by the user is stored as 80.
    platform::addConverter("QMHalf", {[](const QVariant &value) { return value.toDouble() / 2; },
                                      [](const QVariant &entered) { return entered.toDouble() * 2; }});
}

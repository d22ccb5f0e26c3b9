#include "framework/controls/QMSoundUnitManager.h"

#include "framework/controls/TypedLength.h"
#include "framework/controls/UnitFormat.h"
#include "platform/base/Numbers.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <cmath>
#include <vector>

using platform::UserDefaults;
using Ticks = QMSoundUnitManager::Ticks;

static const UnitFormat &currentFormat() {
    static std::optional<UnitFormat> current;
    const QString format = UserDefaults::standard().string("QMDisplayFormat");
    if (!current || current->format() != format)
        current.emplace(format);
    return *current;
}

enum Unit { Seconds = 1, Beats = 2 }; ///< any other value means frames

static qint64 unit() { return UserDefaults::standard().integer("QMDisplayUnit"); }

static double framesPerBeat(double rate, double tempo) {
    const double used = tempo < 10 ? UserDefaults::standard().number("QMDefaultRythm") : tempo;
    return 60 * rate / std::max(used, 10.0);
}

static double framesPerUnit(double rate, double tempo) {
    return unit() == Seconds ? rate : unit() == Beats ? framesPerBeat(rate, tempo) : 1;
}

static QString textOf(int64_t frames, double rate, double tempo, const UnitFormat &format) {
    if (rate < 1 || !format.isValid())
        return QMSoundUnitManager::tr("invalid");
    return format.text(double(frames) / framesPerUnit(rate, tempo));
}

QString QMSoundUnitManager::stringForLength(int64_t frames, double rate, double tempo) {
    return textOf(frames, rate, tempo, currentFormat());
}

QString QMSoundUnitManager::stringForLength(int64_t frames, double rate, double tempo,
                                            const QString &format) {
    return textOf(frames, rate, tempo, UnitFormat(format));
}

std::optional<int64_t> QMSoundUnitManager::lengthForString(const QString &text, double rate, double tempo) {
    if (rate < 1 || !currentFormat().isValid())
        return {};
    const double perUnit = framesPerUnit(rate, tempo);
    // Bars and beats can only be typed in the form of the format.
    const std::optional<double> units = currentFormat().units(text, unit() == Seconds ? UnitFormat::Most : 2);
    const std::optional<double> frames =
        units ? *units * perUnit : typedLength(text, {rate, framesPerBeat(rate, tempo), perUnit});
    constexpr double Longest = 0x1p53; // beyond this, a double can't distinguish consecutive frames
    return frames && std::abs(*frames) < Longest ? std::optional(std::llround(*frames)) : std::nullopt;
}

QString QMSoundUnitManager::typingHelp() {
    const QString fraction = platform::numberLocale().toString(2.5);
    return unit() == Seconds ? tr("Type a time such as 90, %1 or 1:30.").arg(fraction)
           : unit() == Beats ? tr("Type beats such as %1, or a time such as 90 s.").arg(fraction)
                             : tr("Type a number of frames, or a time such as 90 s.");
}

/// Returns the divisor of a whole number that is nearest to the wanted one, or 0 if none is near.
static int64_t divisorNear(int64_t number, double wanted) {
    int64_t best = 0;
    double smallestError = INFINITY;
    for (int64_t divisor = std::max<int64_t>(1, wanted / 1.5); divisor < 1.5 * wanted && divisor <= number;
         ++divisor) {
        const double error = std::abs(divisor / wanted - 1);
        if (number % divisor == 0 && error <= smallestError) {
            smallestError = error;
            best = divisor;
        }
    }
    return best;
}

/// Returns how many steps, about as many as wanted, divide the next larger field evenly, or 0 if there is no
/// such number.
static int64_t evenSteps(double inLarger, int64_t wanted) {
    const int64_t number = std::llround(inLarger);
    if (std::abs(inLarger - number) > 1e-4)
        return 0;
    // It searches only small divisors and their counterparts, so that few numbers have to be tried.
    if (wanted <= number / wanted)
        return divisorNear(number, wanted);
    const int64_t counterpart = divisorNear(number, double(number) / wanted);
    return counterpart ? number / counterpart : 0;
}

static Ticks evenTicks(double step, int64_t steps) {
    int64_t subdivisions = steps;
    for (int64_t divisor = 2; subdivisions > 10;)
        subdivisions % divisor == 0 ? subdivisions /= divisor : ++divisor;
    return {step * steps, subdivisions == 1 ? 5 : int(subdivisions)};
}

/// Returns ticks with 1, 2, 5 or 10 steps, or these numbers times a power of ten.
static Ticks decimalTicks(double step, int64_t wanted) {
    for (; wanted > 10; wanted /= 10)
        step *= 10;
    const int steps = wanted < 2 ? 1 : wanted < 4 ? 2 : wanted < 8 ? 5 : 10;
    return {step * steps, steps == 1 ? 5 : steps};
}

/// Returns the number of beats in a field that counts bars, or 0 for other fields.
static int64_t beatsIn(double field) {
    return unit() == Beats && field > 1 && field == std::floor(field) ? int64_t(field) : 0;
}

Ticks QMSoundUnitManager::scaleSpacings(double wanted, double rate, double tempo) {
    if (!currentFormat().isValid())
        return {wanted, 1};
    const double unit = framesPerUnit(rate < 1 ? 44100 : rate, tempo);
    std::vector<double> steps = currentFormat().factors();
    for (double &step : steps)
        step *= unit;
    if (const double smallest = steps.back(); smallest >= wanted)
        return {smallest, std::max(1, 5 * int(8 * smallest / (5 * wanted)))};

    const auto step = std::ranges::find_if(steps, [wanted](double step) { return step < wanted; });
    const int64_t count = wanted / *step;
    const int64_t even = step == steps.begin() ? 0 : evenSteps(step[-1] / *step, count);
    const Ticks ticks = even ? evenTicks(*step, even) : decimalTicks(*step, count);
    const int64_t beats = beatsIn(currentFormat().factors()[size_t(step - steps.begin())]);
    return beats && ticks.spacing == *step ? evenTicks(unit, beats) : ticks;
}

QString QMSoundUnitManager::labelForTick(double frames, double spacing, double rate, double tempo) {
    if (rate < 1 || !currentFormat().isValid())
        return tr("invalid");
    const double unit = framesPerUnit(rate, tempo);
    return currentFormat().label(frames / unit, spacing / unit);
}

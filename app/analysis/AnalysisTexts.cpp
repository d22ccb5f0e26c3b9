/*
 * Turns numbers of the analysis into text and fills the lists of its forms; the other number texts
 * are all built on fixedText().
 */
#include "app/analysis/AnalysisTexts.h"

#include "platform/base/Numbers.h"

#include <QComboBox>
#include <QCoreApplication>
#include <algorithm>
#include <cmath>

static QString text(const char *english) { return QCoreApplication::translate("AnalysisTexts", english); }

QString fixedText(double value, int digits) {
    const double unit = std::pow(10, digits);
    // Adding 0.0 turns a negative zero into a plain one: -0.04 with one decimal rounds to -0.0 and
    // is shown as 0.0.
    return platform::shownNumber(std::round(value * unit) / unit + 0.0, digits);
}

QString frequencyText(double hertz, double step) { return fixedText(hertz, step < 0.1 ? 3 : 1); }

void fill(QComboBox &list, const QList<std::pair<QString, int>> &entries) {
    list.clear();
    for (const auto &[title, value] : entries)
        list.addItem(title, value);
}

void fillWindows(QComboBox &list) {
    fill(list, {{text("None"), int(WindowFunction::None)},
                {text("Hann"), int(WindowFunction::Hann)},
                {text("Hamming"), int(WindowFunction::Hamming)},
                {text("Blackman"), int(WindowFunction::Blackman)},
                {text("Bartlett"), int(WindowFunction::Bartlett)},
                {text("Welch"), int(WindowFunction::Welch)}});
}

QString resolutionText(double rate, int64_t samples) {
    const auto number = [](double value) {
        // Keeps about two significant digits: 46.4 gets 1 - 1 = 0 decimals and 2.15 gets 1 - 0 =
        // 1. The logarithm needs a value above zero, and so do the rate and the number of samples.
        return fixedText(value, std::clamp(1 - int(std::floor(std::log10(value))), 0, 3));
    };
    const double seconds = double(samples) / rate;
    return seconds < 10 ? text("%1 Hz (%2 ms)").arg(number(1 / seconds), number(1000 * seconds))
                        : text("%1 Hz (%2 s)").arg(number(1 / seconds), number(seconds));
}

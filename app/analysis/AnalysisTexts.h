#pragma once

#include "framework/dsp/WindowFunction.h"

#include <QString>

class QComboBox;

/// Rounded to so many digits behind the point; never "-0.0".
QString fixedText(double value, int digits);
/// A frequency where others can be told apart from it that lie so many hertz beside it.
QString frequencyText(double hertz, double step);

// What the forms of the analysis offer in their lists:

/// The window functions, whose numbers the settings hold.
void fillWindows(QComboBox &list);
/// How finely blocks of that many samples tell frequencies apart, and how long they are: "22 Hz (46 ms)".
QString resolutionText(double rate, int64_t samples);
/// Replaces its entries.
void fill(QComboBox &list, const QList<std::pair<QString, int>> &entries);

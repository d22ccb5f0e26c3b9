#pragma once

#include "framework/dsp/WindowFunction.h"

#include <QString>

class QComboBox;

/// Returns a number with this many decimals. Never returns "-0.0".
QString fixedText(double value, int digits);
/// Returns a frequency as text. `step` is the resolution in hertz, which determines the decimals.
QString frequencyText(double hertz, double step);

// Entries for lists in the forms of the analysis:

/// Fills a list with the window functions. Each entry has the function's number, as settings store it.
void fillWindows(QComboBox &list);
/// Returns the frequency resolution and the duration of blocks with this many samples: "22 Hz (46 ms)".
QString resolutionText(double rate, int64_t samples);
/// Replaces the entries of a list.
void fill(QComboBox &list, const QList<std::pair<QString, int>> &entries);

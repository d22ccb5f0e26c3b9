#pragma once

#include "app/equalizers/CEquPreset.h"

/// Returns the values of the bands whose curve is closest to these levels in decibels, by least squares. The
/// levels belong to frequencies at equal distances, the last of which is half the rate. Bands above that get
/// the mean value.
std::vector<double> bandsLike(const std::vector<double> &decibels, double rate, const QMBands &bands);

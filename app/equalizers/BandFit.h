#pragma once

#include "app/equalizers/CEquPreset.h"

/// The values of bands whose curve comes closest to these decibels, by least squares. They belong to
/// frequencies at equal distances, the last of which is half the rate. Bands that lie higher get the mean.
std::vector<double> bandsLike(const std::vector<double> &decibels, double rate, const QMBands &bands);

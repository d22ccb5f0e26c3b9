#include "app/equalizers/BandFit.h"

#include <numeric>

using Row = std::vector<double>;

/// Solves linear equations with a positive definite matrix. Each row ends with its right-hand side.
static std::vector<double> solved(std::vector<Row> rows) {
    for (size_t i = 0; i < rows.size(); i++) {
        const double own = rows[i][i];
        for (double &value : rows[i])
            value /= own;
        for (size_t other = 0; other < rows.size(); other++)
            if (const double factor = rows[other][i]; other != i)
                for (size_t column = i; column < rows[i].size(); column++)
                    rows[other][column] -= factor * rows[i][column];
    }
    std::vector<double> solution;
    for (const Row &row : rows)
        solution.push_back(row.back());
    return solution;
}

/// Returns the influence of each band at a frequency.
static Row sharesAt(double frequency, const QMBands &bands) {
    Row shares;
    for (int i = 0; i < bands.count; i++) {
        CEquPreset band(bands);
        band.SetValue(i, 1);
        shares.push_back(band.GetFactorDB(frequency));
    }
    return shares;
}

std::vector<double> bandsLike(const std::vector<double> &decibels, double rate, const QMBands &bands) {
    constexpr double Little = 1e-6; // moves bands that nothing else determines to the mean
    const auto count = size_t(bands.count);
    const double mean = std::accumulate(decibels.begin(), decibels.end(), 0.0) / double(decibels.size());
    std::vector<Row> rows(count, Row(count + 1));
    for (size_t i = 0; i < count; i++)
        rows[i][i] = Little;
    for (size_t k = 0; k < decibels.size(); k++) {
        const Row shares = sharesAt(double(k + 1) * rate / 2 / double(decibels.size()), bands);
        for (size_t i = 0; i < count; i++) {
            for (size_t j = 0; j < count; j++)
                rows[i][j] += shares[i] * shares[j];
            rows[i][count] += shares[i] * (decibels[k] - mean);
        }
    }
    std::vector<double> values = solved(std::move(rows));
    for (double &value : values)
        value += mean;
    return values;
}

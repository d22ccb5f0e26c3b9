#include "framework/controls/QMTapController.h"

#include <QAbstractButton>
#include <chrono>
#include <cmath>

static constexpr int64_t Pause = 1'000'000; ///< in microseconds; after a longer one, a new series begins
static constexpr size_t Fewest = 4, Most = 10;

std::optional<double> QMTapController::tap(int64_t now) {
    const int64_t interval = _lastTap ? now - *_lastTap : Pause;
    _lastTap = now;
    if (interval <= 0 || interval >= Pause) {
        _tempi.clear();
        return {};
    }
    if (_tempi.size() == Most)
        _tempi.erase(_tempi.begin());
    _tempi.push_back(60e6 / double(interval));
    if (_tempi.size() < Fewest)
        return {};

    double sum = 0, squares = 0;
    for (const double tempo : _tempi) {
        sum += tempo;
        squares += tempo * tempo;
    }
    const auto count = double(_tempi.size());
    const double mean = sum / count;
    const double deviation = std::sqrt(std::max(0.0, squares / count - mean * mean));
    if (mean <= 10 || mean >= 500 || deviation >= mean / 3)
        return {};
    return std::floor(mean * 10 + 1e-6) / 10; // so that steady taps at 120 don't show 119.9
}

void tapOn(QAbstractButton *button, const std::function<void(double tempo)> &take) {
    QObject::connect(button, &QAbstractButton::pressed, button, [taps = QMTapController(), take]() mutable {
        const auto now = std::chrono::steady_clock::now().time_since_epoch();
        if (const auto tempo = taps.tap(now / std::chrono::microseconds(1)))
            take(*tempo);
    });
}

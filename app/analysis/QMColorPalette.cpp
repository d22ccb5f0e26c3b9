#include "app/analysis/QMColorPalette.h"

#include "framework/base/SettingsColor.h"

#include <algorithm>
#include <cmath>

static constexpr double LeastDistance = 0.02;
static constexpr qsizetype MostPoints = 1000;

QMColorPalette::QMColorPalette() : _points{{0, Qt::white}, {1, Qt::black}} {}

QMColorPalette::QMColorPalette(const QVariantMap &dictionary) {
    for (const QVariant &entry : dictionary["colorList"].toList().mid(0, MostPoints)) {
        const QVariantMap point = entry.toMap();
        const double position = point["pos"].toDouble();
        const QColor color = colorFromMap(point["color"]);
        if (color.isValid() && std::isfinite(position))
            _points.push_back({std::clamp(position, 0.0, 1.0), color});
    }
    std::ranges::stable_sort(_points, {}, &Point::position);
    if (_points.empty())
        *this = QMColorPalette();
}

QVariantMap QMColorPalette::dictionary() const {
    QVariantList points;
    for (const auto &[position, color] : _points)
        points << QVariantMap{{"pos", position}, {"color", colorToMap(color)}};
    return {{"colorList", points}};
}

QColor QMColorPalette::colorAtPosition(double position) const {
    const auto after = std::ranges::lower_bound(_points, position, {}, &Point::position);
    if (after == _points.begin())
        return _points.front().color;
    if (after == _points.end())
        return _points.back().color;
    const Point &before = *std::prev(after);
    const auto part = float((position - before.position) / (after->position - before.position));
    const auto mix = [part](float a, float b) { return a + (b - a) * part; };
    const QColor &from = before.color, &to = after->color;
    return QColor::fromRgbF(mix(from.redF(), to.redF()), mix(from.greenF(), to.greenF()),
                            mix(from.blueF(), to.blueF()));
}

std::vector<QRgb> QMColorPalette::colors(int count) const {
    std::vector<QRgb> colors;
    for (int index = 0; index < count; ++index)
        colors.push_back(colorAtPosition(double(index) / std::max(1, count - 1)).rgb());
    return colors;
}

int QMColorPalette::add(double position) {
    const auto after = std::ranges::upper_bound(_points, position, {}, &Point::position);
    if (after == _points.begin() || after == _points.end())
        return -1;
    return int(_points.insert(after, {position, colorAtPosition(position)}) - _points.begin());
}

int QMColorPalette::move(int index, double position) {
    const auto neighbour = [&](int step) { return _points[size_t(index + step)].position; };
    if (position < neighbour(-1) + LeastDistance || position > neighbour(1) - LeastDistance) {
        remove(index);
        return -1;
    }
    _points[size_t(index)].position = position;
    return index;
}

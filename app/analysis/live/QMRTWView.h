#pragma once

#include "app/analysis/live/LiveView.h"
#include "app/analysis/live/Sweep.h"
#include "platform/events/Notifications.h"

#include <array>

/// How loud an input was in the last half minute, left and right: a column for each moment, from the left
/// edge to the right and then from the left again. Every frame counts.
///
/// Settings: "speed", tens of columns a second.
class QMRTWView : public LiveView {
public:
    using Peaks = std::array<float, 2>;

    QMRTWView();

    void advance(const QMRealTimeCapture &capture) override;
    void restart() override { _seen = -1; }
    void setSettings(const QVariantMap &settings) override;

    const Sweep<Peaks> &peaks() const { return _peaks; }

private:
    std::vector<Line> columns() const override;
    void paintGround(QPainter &painter) const override;
    void paintPlot(QPainter &painter, const QRect &part) override;

    void followGrid(const platform::Notice &) { arrange(); }
    int columnWidth() const;
    QRect placeOf(size_t column) const;
    QRect cursor() const;
    void add(Peaks &&peaks);

    int _speed = 2;
    Sweep<Peaks> _peaks;
    int64_t _seen = -1;   ///< position in the capture; -1: it has just begun
    Peaks _growing = {};  ///< of the column that is not full yet,
    int64_t _missing = 0; ///< by that many frames
};

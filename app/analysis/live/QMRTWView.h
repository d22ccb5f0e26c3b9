#pragma once

#include "app/analysis/live/LiveView.h"
#include "app/analysis/live/Sweep.h"
#include "platform/events/Notifications.h"

#include <array>

/// Shows the level of an input in the last half minute, for the left and the right channel. Each moment has a
/// column. Columns are written from left to right, and then from the left again. No frame is left out.
///
/// Settings: "speed" in tens of columns per second.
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
    int64_t _seen = -1;   ///< the position in the capture; -1 at the beginning
    Peaks _growing = {};  ///< the column that isn't complete yet
    int64_t _missing = 0; ///< the number of frames that it still needs
};

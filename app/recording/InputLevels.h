#pragma once

#include "framework/inputs/QMRecorderSource.h"
#include "platform/events/Notifications.h"

#include <QTimer>
#include <QWidget>
#include <array>

class QMDisplaySlider;
class QMRedButton;
class QMSoundLevelIndicator;
class QToolButton;

/// Shows the level of an input, the highest level since the user last clicked on it, and the input's volume
/// controls if it has any.
class InputLevels : public QWidget {
    Q_OBJECT
public:
    explicit InputLevels(QWidget *parent = nullptr);

    void setSource(const std::shared_ptr<QMRecorderSource> &source); ///< null shows silence

    /// Returns a level or a peak as text, such as "-6.3 dB". 25 is full scale.
    static QString textForLevel(double level);

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    struct Side {
        QMSoundLevelIndicator *meter;
        QMRedButton *peakButton;
        QMDisplaySlider *volume;
        float peak = 0;
    };
    Side makeSide(int side);
    void showLevels();
    void showPeak(Side &side, float peak);
    void resetPeak(int side);
    void follow(const platform::Notice &) { showVolumes(); }
    void showVolumes();

    std::shared_ptr<QMRecorderSource> _source;
    std::array<Side, 2> _sides;
    QToolButton *const _lock;
    QTimer _timer;
};

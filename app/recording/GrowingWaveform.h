#pragma once

#include <QPointer>
#include <QTimer>
#include <QWidget>

class QMSoundRecorder;

/// Shows the last half minute of a running recording with its markers, as a proof that sound is being
/// recorded.
class GrowingWaveform : public QWidget {
    Q_OBJECT
public:
    explicit GrowingWaveform(QWidget *parent = nullptr);

    void follow(QMSoundRecorder *recorder) { _recorder = recorder; }

    QSize minimumSizeHint() const override { return {200, 150}; }

protected:
    void paintEvent(QPaintEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void grow();
    int64_t columns() const;
    int64_t firstColumn() const;
    void paintMarkers(QPainter &painter) const;

    QPointer<QMSoundRecorder> _recorder;
    QTimer _timer;
    struct Drawn {
        const void *take = nullptr;
        int64_t columns = 0;
        size_t markers = 0;
        bool operator==(const Drawn &) const = default;
    };
    Drawn _drawn;
};

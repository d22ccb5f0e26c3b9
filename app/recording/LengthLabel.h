#pragma once

#include <QPointer>
#include <QTimer>
#include <QWidget>

class QMSoundRecorder;

/// How much a recorder has recorded, in large figures that tell from afar what it does: red while it records,
/// in the text's colour while it is paused, else grey, also while nothing comes to be recorded.
class LengthLabel : public QWidget {
    Q_OBJECT
public:
    explicit LengthLabel(QWidget *parent = nullptr);

    void follow(QMSoundRecorder *recorder);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void showLength();
    QColor colour() const;

    QPointer<QMSoundRecorder> _recorder;
    QString _text;
    QColor _colour;
    QTimer _timer;
};

#pragma once

#include <QPointer>
#include <QTimer>
#include <QWidget>

class QMSoundRecorder;

/// Shows the length of a recording in large figures, whose colour tells the recorder's state from afar: red
/// while it records, the text's colour while it is paused, and grey otherwise, or when no sound arrives.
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

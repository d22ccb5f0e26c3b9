#pragma once

#include <QFrame>
#include <QTimer>

class QLabel;
class QMSoundRecordController;
class QPushButton;

/// Shows a recording into a document, over its window: how long and how loud it is. Space pauses, Return
/// stops, Escape cancels, and other keys set markers.
class RecordPanel : public QFrame {
    Q_OBJECT
public:
    explicit RecordPanel(QMSoundRecordController &controller); ///< which records as long as it is enabled

    QSize sizeHint() const override;

private:
    void showState();
    void showInput();
    void addKey(const QKeySequence &key, QPushButton *button);

    QMSoundRecordController &_controller;
    QPushButton *_pause;
    QLabel *_input;
    QTimer _timer;
};

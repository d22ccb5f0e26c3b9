#pragma once

#include "platform/desktop/Commands.h"

#include <QFrame>
#include <QTimer>

class QMSoundRecordController;
class QPushButton;

/// Shows a recording into a document, over its window: how long and how loud it is. Space pauses, Return
/// stops, Escape cancels, and other keys set markers.
class RecordPanel : public QFrame, public platform::CommandTarget {
    Q_OBJECT
public:
    explicit RecordPanel(QMSoundRecordController &controller); ///< which records as long as it is enabled

    QSize sizeHint() const override;
    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

protected:
    void showEvent(QShowEvent *event) override;

private:
    void addMarker();
    void showState();
    void showInput();
    QString lastMarker() const;
    void addKey(const QKeySequence &key, QPushButton *button);

    QMSoundRecordController &_controller;
    QPushButton *_pause = nullptr;
    QTimer _timer;
};

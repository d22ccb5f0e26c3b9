#pragma once

#include "platform/desktop/Commands.h"

#include <QFrame>
#include <QTimer>

class QMSoundRecordController;
class QPushButton;

/// The panel over a document's window that shows the length and the level of a recording into the document.
/// Space pauses, Return stops, Escape cancels, and other keys add markers.
class RecordPanel : public QFrame, public platform::CommandTarget {
    Q_OBJECT
public:
    /// The controller must have a recorder. The panel is disabled when the recording ends.
    explicit RecordPanel(QMSoundRecordController &controller);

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

#pragma once

#include "app/display/QMShadedScrollableView.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/events/Notifications.h"

#include <optional>

/// The time ruler above the tracks, in the unit that the user has chosen. It shows the selection and the play
/// head. Pressing or dragging in it moves the play head there.
class QMScaleView : public QMShadedScrollableView {
    Q_OBJECT
public:
    explicit QMScaleView(QWidget *parent = nullptr);
    QSize sizeHint() const override;

    void setBeats(float beats); ///< per minute
    /// Sets the selection, in frames of the timeline, which are also the view's positions.
    void setSelection(const QMSoundSelection &selection);
    void setDisplaySelection(bool displayed);
    void setPlayHead(std::optional<int64_t> position); ///< nullopt hides the play head

Q_SIGNALS:
    /// Emitted when the user moves the play head, possibly beyond the end of the sound.
    void playHeadMoved(int64_t position);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    void unitChanged(const platform::Notice &) { update(); }
    void updatePlayHead();

    float _beats = 0;
    QMSoundSelection _selection;
    bool _displaySelection = true;
    std::optional<int64_t> _playHead;
};

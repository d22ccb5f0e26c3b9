#pragma once

#include "app/display/QMShadedScrollableView.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/events/Notifications.h"

#include <optional>

/// The time ruler above the tracks, in the unit that the user reads. It shows what is selected and where it
/// plays; a press or drag in it plays from there.
class QMScaleView : public QMShadedScrollableView {
    Q_OBJECT
public:
    explicit QMScaleView(QWidget *parent = nullptr);
    QSize sizeHint() const override;

    void setBeats(float beats); ///< a minute
    /// Frames of the timeline, as the view's own positions are.
    void setSelection(const QMSoundSelection &selection);
    void setDisplaySelection(bool displayed);
    void setPlayHead(std::optional<int64_t> position); ///< none: it isn't shown

Q_SIGNALS:
    /// The user moves the play head, maybe beyond the end of the sound.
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

#pragma once

#include "app/display/QMSoundView.h"

/// Shows the selection and the sound close to it. The loudest sample fills the view, whatever its level. The
/// view also tells that level, because faint clicks look like loud ones.
class QMRepairView : public QMSoundView {
public:
    QMRepairView();

    /// Scrolls to the middle of the selection, unless the user is selecting in this view.
    void centre(double zoom);

    QSize sizeHint() const override { return {640, 180}; }

protected:
    void soundChanged() override;
    void viewChanged() override;
    void resizeEvent(QResizeEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void paintOver(QPainter &painter, const QRect &exposed) override;

private:
    void fitHeight();

    float _peak = 1;
};

#pragma once

#include "app/display/QMSoundView.h"

/// The close surroundings of what is selected, as high as the view whatever their level. It says which level
/// that is, since a faint click looks like a loud one.
class QMRepairView : public QMSoundView {
public:
    QMRepairView();

    /// Shows the middle of what is selected, unless the user is selecting here.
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

#pragma once

#include "app/analysis/SonogramPicture.h"

#include <QWidget>

/// Shows which colours stand for which levels.
class PaletteLegend : public QWidget {
public:
    PaletteLegend();
    void setLook(const SonogramLook &look);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    SonogramLook _look;
};

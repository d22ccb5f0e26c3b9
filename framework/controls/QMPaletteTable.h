#pragma once

#include "framework/controls/QMTableView.h"

/// A table in a palette: it takes the keys that move in it and change it. All others are for the document.
class QMPaletteTable : public QMTableView {
public:
    using QMTableView::QMTableView;

protected:
    void keyPressEvent(QKeyEvent *event) override;
};

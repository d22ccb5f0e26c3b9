#pragma once

#include "framework/controls/QMTableView.h"

/// A table in a palette, with rows of one line. It takes the keys that move in it and change it. All others
/// are for the document.
class QMPaletteTable : public QMTableView {
public:
    QMPaletteTable();

protected:
    void keyPressEvent(QKeyEvent *event) override;
};

#pragma once

#include "framework/controls/QMTableView.h"

/// A table in a palette, with rows of one line. It handles only the keys that move the selection or change
/// the table; all others go to the document.
class QMPaletteTable : public QMTableView {
public:
    QMPaletteTable();

protected:
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
};

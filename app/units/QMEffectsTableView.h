#pragma once

#include "framework/controls/QMPaletteTable.h"

class EffectRows;

/// Shows a rack. Space is left to the document, which plays.
class QMEffectsTableView : public QMPaletteTable {
    Q_OBJECT
public:
    explicit QMEffectsTableView(EffectRows *rows);

    QList<int> selectedRows() const; ///< from the top
    void removeSelected();

Q_SIGNALS:
    /// A double click or Return on the selected rows.
    void editRequested();

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    EffectRows &_rows;
};

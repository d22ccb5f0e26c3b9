#pragma once

#include "framework/controls/QMPaletteTable.h"
#include "platform/events/Notifications.h"

class EffectRows;

/// The table of a rack. The space bar is left to the document, which starts playback.
class QMEffectsTableView : public QMPaletteTable {
    Q_OBJECT
public:
    explicit QMEffectsTableView(EffectRows *rows);

    QList<int> selectedRows() const; ///< from top to bottom
    void removeSelected();

Q_SIGNALS:
    /// Emitted after a double click or Return on the selected rows.
    void editRequested();

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void unitsKnown(const platform::Notice &) { viewport()->update(); }

    EffectRows &_rows;
};

#pragma once

#include "app/shell/QMPaletteDelegate.h"

#include <QCoreApplication>

class MarkerTable;
class QItemSelection;
class QMTableView;

/// The palette with the markers of the sound in front. It remains fast with thousands of them. Selecting a
/// marker moves the insertion point there, and scrolls it to the middle of the sound's window.
class QMMarkerController : public QMPaletteDelegate {
    Q_DECLARE_TR_FUNCTIONS(QMMarkerController)
public:
    QMMarkerController();

private:
    void showFront();
    void goTo(const QItemSelection &chosen);
    void removeChosen();

    MarkerTable *_markers;
    QMTableView *_table;
};

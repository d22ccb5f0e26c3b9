#include "app/window/Printing.h"

#include "app/display/Paper.h"
#include "app/window/QMDocumentSoundView.h"
#include "app/window/QMTrackListView.h"
#include "app/window/QMTrackView.h"
#include "platform/desktop/Appearance.h"

#include <QPainter>
#include <QPointer>

void paintOnPage(QMTrackListView &tracks, QPainter &painter, const QSizeF &page) {
    const platform::OnPaper onPaper;
    const double scale = fitToPage(painter, page, tracks.size());
    const auto setPrinting = [&](bool printing) {
        tracks.setPalette(printing ? platform::OnPaper::palette() : QPalette());
        for (const QMTrackView *view : tracks.trackViews()) {
            view->soundView()->setPatient(printing);
            view->soundView()->setPixelsPerPoint(printing ? scale : 0);
        }
    };
    setPrinting(true);
    tracks.render(&painter, {}, {}, QWidget::DrawChildren);
    setPrinting(false);
}

void askToPrint(QMTrackListView &tracks, const QString &name) {
    askToPrint(tracks.window(), name, [view = QPointer(&tracks)](QPainter &painter, const QSizeF &page) {
        if (view)
            paintOnPage(*view, painter, page);
    });
}

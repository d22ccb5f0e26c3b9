#include "app/window/Printing.h"

#include "app/window/QMDocumentSoundView.h"
#include "app/window/QMTrackListView.h"
#include "app/window/QMTrackView.h"
#include "framework/services/QMErrorPresenter.h"

#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <algorithm>

static constexpr int DotsPerInch = 600; // finer pictures would only take more time and memory

void paintOnPage(QMTrackListView &tracks, QPainter &painter, const QSizeF &page) {
    const double scale = std::min(page.width() / tracks.width(), page.height() / tracks.height());
    const auto setPrinting = [&](bool printing) {
        for (const QMTrackView *view : tracks.trackViews()) {
            view->soundView()->setPatient(printing);
            view->soundView()->setPixelsPerPoint(printing ? scale : 0);
        }
    };
    setPrinting(true);
    painter.scale(scale, scale);
    tracks.render(&painter, {}, {}, QWidget::DrawChildren);
    setPrinting(false);
}

static void print(QMTrackListView &tracks, QPrinter &printer) {
    printer.setResolution(DotsPerInch);
    QPainter painter;
    if (painter.begin(&printer))
        paintOnPage(tracks, painter, printer.pageLayout().paintRectPixels(printer.resolution()).size());
    if (!painter.isActive() || !painter.end())
        QMErrorPresenter::showMessage(QPrintDialog::tr("The sound could not be printed."),
                                      QPrintDialog::tr("The printer does not take it."), tracks.window());
}

void askToPrint(QMTrackListView &tracks, const QString &name) {
    auto *dialog = new QPrintDialog(tracks.window());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->printer()->setDocName(name);
    dialog->printer()->setPageOrientation(QPageLayout::Landscape);
    QObject::connect(dialog, qOverload<QPrinter *>(&QPrintDialog::accepted), &tracks,
                     [&tracks](QPrinter *printer) { print(tracks, *printer); });
    dialog->open();
}

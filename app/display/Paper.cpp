#include "app/display/Paper.h"

#include "framework/services/QMErrorPresenter.h"

#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <algorithm>

static constexpr int DotsPerInch = 600; // a higher resolution would only need more time and memory

using Paint = std::function<void(QPainter &, const QSizeF &)>;

static void print(QWidget *window, QPrinter &printer, const Paint &paint) {
    printer.setResolution(DotsPerInch);
    QPainter painter;
    if (painter.begin(&printer))
        paint(painter, printer.pageLayout().paintRectPixels(printer.resolution()).size());
    if (!painter.isActive() || !painter.end())
        QMErrorPresenter::showMessage(QPrintDialog::tr("The document could not be printed."),
                                      QPrintDialog::tr("The printer does not take it."), window);
}

void askToPrint(QWidget *window, const QString &name, const Paint &paint) {
    auto *dialog = new QPrintDialog(window);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->printer()->setDocName(name);
    dialog->printer()->setPageOrientation(QPageLayout::Landscape);
    QObject::connect(dialog, qOverload<QPrinter *>(&QPrintDialog::accepted), window,
                     [window, paint](QPrinter *printer) { print(window, *printer, paint); });
    dialog->open();
}

double fitToPage(QPainter &painter, const QSizeF &page, const QSizeF &size) {
    const double scale = std::min(page.width() / size.width(), page.height() / size.height());
    painter.scale(scale, scale);
    return scale;
}

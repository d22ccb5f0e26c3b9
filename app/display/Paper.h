#pragma once

#include <functional>

class QPainter;
class QSizeF;
class QString;
class QWidget;

/// Asks how to print, and paints on a page of that many pixels.
void askToPrint(QWidget *window, const QString &name,
                const std::function<void(QPainter &painter, const QSizeF &page)> &paint);

/// Scales a painter so that what has that size becomes as large as the page allows. Answers how many pixels a
/// point has then.
double fitToPage(QPainter &painter, const QSizeF &page, const QSizeF &size);

#pragma once

#include <functional>

class QPainter;
class QSizeF;
class QString;
class QWidget;

/// Asks for the printer's settings, and lets `paint` draw a page, whose size is in pixels.
void askToPrint(QWidget *window, const QString &name,
                const std::function<void(QPainter &painter, const QSizeF &page)> &paint);

/// Scales a painter so that something of this size becomes as large as the page allows. Returns the number of
/// pixels per point.
double fitToPage(QPainter &painter, const QSizeF &page, const QSizeF &size);

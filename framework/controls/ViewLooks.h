#pragma once

#include <QColor>
#include <QFont>
#include <QStringList>
#include <functional>

class QWidget;

// What views have in common that draw by themselves.

/// Updates a view whenever one of these colours of the user defaults changes, in either appearance. Or calls
/// what has it drawn anew.
void followColours(QWidget *view, const QStringList &keys, const std::function<void()> &redraw = {});

/// For the labels of rulers, flags and axes: a little smaller than the view's own.
QFont labelFont(const QWidget &view);

/// The colour of the view's text, let through to that part.
QColor faintText(const QWidget &view, float opacity);

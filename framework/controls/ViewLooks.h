#pragma once

#include <QColor>
#include <QFont>
#include <QStringList>
#include <functional>

class QWidget;

// Functions for views that draw themselves.

/// Updates a view, or calls redraw if it is given, whenever one of these colours of the user defaults
/// changes, in either appearance.
void followColours(QWidget *view, const QStringList &keys, const std::function<void()> &redraw = {});

/// Returns the font for the labels of rulers, flags and axes: a little smaller than the view's own.
QFont labelFont(const QWidget &view);

/// Returns the text colour of a view with that opacity.
QColor faintText(const QWidget &view, float opacity);

#pragma once

#include <QFont>
#include <QStringList>

class QWidget;

// What the views around the waveforms have in common.

/// Repaints a view whenever one of these colours of the user defaults changes, in either appearance.
void followColours(QWidget *view, const QStringList &keys);

/// For the labels of rulers, flags and axes: a little smaller than the view's own.
QFont labelFont(const QWidget &view);

/// The colour of the view's text, let through to that part.
QColor faintText(const QWidget &view, float opacity);

#pragma once

#include <QImage>

class QMProcessing;

/// Returns a frame from a third of the film's length, to show for a film without a cover, or null if there is
/// none.
QImage filmStill(const QString &path, double seconds, QMProcessing &task);

/// Returns whether a picture is such a frame, which mustn't be written as a cover.
bool isFilmStill(const QImage &artwork);

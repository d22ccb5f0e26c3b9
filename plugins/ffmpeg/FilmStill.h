#pragma once

#include <QImage>

class QMProcessing;

/// A film without a cover shows a frame from a third of its length. Null: there is none.
QImage filmStill(const QString &path, double seconds, QMProcessing &task);

/// Such a frame is no cover that the film would have to get.
bool isFilmStill(const QImage &artwork);

#pragma once

#include <QList>
#include <QString>

class QFileDialog;

/// A kind of file that a document can be saved as.
struct FileKind {
    QString title;
    QString suffix; ///< "pdf"
};

/// Offers them in a panel for a new file, the first one at first. Its name gets the kind's suffix.
void offerKinds(QFileDialog &panel, const QString &name, const QList<FileKind> &kinds);

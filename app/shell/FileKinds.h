#pragma once

#include <QList>
#include <QString>

class QFileDialog;

/// A kind of file that a document can be saved as.
struct FileKind {
    QString title;
    QString suffix; ///< "pdf"
};

/// Offers these kinds in a dialog for a new file, and proposes the first one. The file's name gets the suffix
/// of the chosen kind.
void offerKinds(QFileDialog &panel, const QString &name, const QList<FileKind> &kinds);

#pragma once

#include "app/shell/FileState.h"

#include <QFileInfo>
#include <QStringList>
#include <memory>
#include <vector>

class BatchReport;
class QMBatchProcessor;
class QMProcessing;
class QMSoundFormat;

/// A file that a batch processes.
struct BatchFile {
    QString path;
    QString prefix; ///< the folders between the chosen one and the file, such as "Album/CD 1/"
    std::shared_ptr<const QMSoundFormat> format;
    FileState state;    ///< when it was found
    QStringList groups; ///< the text in its name that the filter matched, followed by that of each group

    /// Returns the name with its folders, which distinguish it from others.
    QString name() const { return prefix + QFileInfo(path).fileName(); }
};

/// Returns the sounds among these files and folders. Reports sound files that can't be read, and files that
/// would be processed twice. Call it on a worker.
std::vector<BatchFile> gatherFiles(const QStringList &paths, const QMBatchProcessor &processor,
                                   BatchReport &report, const QMProcessing &task);

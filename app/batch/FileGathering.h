#pragma once

#include "app/shell/FileState.h"

#include <QStringList>
#include <memory>
#include <vector>

class BatchReport;
class QMBatchProcessor;
class QMProcessing;
class QMSoundFormat;

/// A file that a batch works on.
struct BatchFile {
    QString path;
    QString prefix; ///< the folders between the one that was given and the file: "Album/CD 1/"
    std::shared_ptr<const QMSoundFormat> format;
    FileState state;    ///< as it was found
    QStringList groups; ///< what the filter matched in its name, as a whole and by groups
};

/// The sounds among these files, and in these folders. What looks like one and can't be read is reported, and
/// so is what would be worked on twice. On a worker.
std::vector<BatchFile> gatherFiles(const QStringList &paths, const QMBatchProcessor &processor,
                                   BatchReport &report, const QMProcessing &task);

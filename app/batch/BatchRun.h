#pragma once

#include "app/batch/BatchReport.h"
#include "app/batch/FileGathering.h"

#include <functional>

/// Does what a batch says with all sounds among these files and folders, on all cores. On a worker. What
/// the user changes in the batch meanwhile must not reach this processor.
void runBatch(const QMBatchProcessor &processor, const QStringList &paths, BatchReport &report,
              QMProcessing &task);

/// Works on several files at a time: as many as there are cores, or fewer where the user wants that, and as
/// have room on the disk for temporary files. Returns when all are done; after a cancel, none begins.
void workSideBySide(const std::vector<BatchFile> &files, QMProcessing &task,
                    const std::function<void(const BatchFile &file, QMProcessing &task)> &work);

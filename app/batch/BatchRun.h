#pragma once

#include "app/batch/BatchReport.h"
#include "app/batch/FileGathering.h"

#include <functional>

/// Processes all sounds among these files and folders, on all cores. Call it on a worker. The user can change
/// the batch meanwhile, so pass a processor of its own.
void runBatch(const QMBatchProcessor &processor, const QStringList &paths, BatchReport &report,
              QMProcessing &task);

/// Processes several files at once: as many as there are cores, unless the user prefers fewer or the disk for
/// temporary files has too little space. Returns when all are finished. After a cancel, no further file is
/// started.
void workSideBySide(const std::vector<BatchFile> &files, QMProcessing &task,
                    const std::function<void(const BatchFile &file, QMProcessing &task)> &work);

#pragma once

#include "app/batch/BatchReport.h"
#include "app/batch/OutputNames.h"
#include "app/batch/OutputPlaces.h"
#include "app/batch/QMBatchProcessor.h"

class QMProcessing;
struct SoundContents;

/// Processes the files of a batch one by one. Each result is written to a temporary file in its folder, and
/// gets its name when it is complete. Originals are never deleted, but only moved to the Trash, and only if
/// there was no problem.
class BatchWork {
    Q_DECLARE_TR_FUNCTIONS(BatchReport)
public:
    /// All arguments must outlive the object.
    BatchWork(const QMBatchProcessor &processor, const std::vector<BatchFile> &files, BatchReport &report) :
        _processor(processor), _report(report), _places(files) {}

    /// Processes a file, and returns whether it is finished. Can be called on several threads at once. Adds
    /// problems to the report.
    bool process(const BatchFile &file, QMProcessing &task);

private:
    using Format = std::shared_ptr<const QMSoundFormat>;
    using Writing = std::function<platform::Result<>(const QString &path)>;
    struct Job;

    platform::Result<> make(Job &job, QMProcessing &task);
    platform::Result<> encode(Job &job, const SoundContents &contents, QMProcessing &task);
    platform::Result<> copyWithNewTags(Job &job, QMProcessing &task);
    platform::Result<> copyWithTags(Job &job, const QVariantMap &metadata, QMProcessing &task);
    platform::Result<QMBatchSound> read(Job &job, QMProcessing &task);
    void act(Job &job, QMBatchSound &sound, QMProcessing &steps);
    void reportLosses(Job &job, const QString &result);
    platform::Result<> write(Job &job, const Writing &writing);
    bool isInPlace(const Job &job) const;
    bool isAnnounced() const;
    Format formatFor(const BatchFile &file);
    platform::Result<QString> folderFor(const BatchFile &file) const;
    void removeSource(const BatchFile &file);

    const QMBatchProcessor &_processor;
    BatchReport &_report;
    OutputPlaces _places;
};

#pragma once

#include "app/batch/BatchReport.h"
#include "app/batch/OutputNames.h"
#include "app/batch/OutputPlaces.h"
#include "app/batch/QMBatchProcessor.h"

class QMProcessing;

/// Does what a batch does with its files, each by itself. A result is written beside its place, and put there
/// when it is complete. Sources only ever move to the Trash, and only when all went well.
class BatchWork {
    Q_DECLARE_TR_FUNCTIONS(BatchReport)
public:
    /// All of them outlive it.
    BatchWork(const QMBatchProcessor &processor, const std::vector<BatchFile> &files, BatchReport &report) :
        _processor(processor), _report(report), _places(files) {}

    /// Any thread, several files at the same time. What goes wrong is in the report.
    void process(const BatchFile &file, QMProcessing &task);

private:
    using Format = std::shared_ptr<const QMSoundFormat>;
    using Writing = std::function<platform::Result<>(const QString &path)>;
    struct Job;

    platform::Result<> make(Job &job, QMProcessing &task);
    platform::Result<> copyWithNewTags(Job &job, QMProcessing &task);
    platform::Result<> copyWithTags(Job &job, const QVariantMap &metadata, QMProcessing &task);
    platform::Result<QMBatchSound> read(Job &job, QMProcessing &task);
    void act(Job &job, QMBatchSound &sound, QMProcessing &steps);
    void keepWhatIsLost(Job &job, const QString &result);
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

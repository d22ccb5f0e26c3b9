#pragma once

#include "framework/effects/QMBatchAction.h"

#include <QCoreApplication>

class QMSoundFormat;

/// The settings of a batch. They are a value, which batch documents store.
class QMBatchProcessor : public platform::Archivable {
    Q_DECLARE_TR_FUNCTIONS(QMBatchProcessor)
public:
    std::vector<std::shared_ptr<QMBatchAction>> actions; ///< in their order
    /// Tags that replace those of the files. Texts can contain tokens. It also has the encoding settings of
    /// the format.
    QVariantMap metadata;
    std::shared_ptr<const QMSoundFormat> format; ///< null keeps the format of each file
    QString location;                            ///< a folder; empty for that of each file
    QString fileFilter;                          ///< a regular expression for the names of files
    QString newName;                             ///< can contain tokens
    bool doFilterFiles = false;
    bool doChangeName = false;
    bool recursive = false; ///< includes subfolders
    bool hierarchy = false; ///< recreates the subfolders for the results
    bool deleteOriginal = false;
    bool removeArtwork = false;

    /// Access everything except actions and the format, for forms. The keys are those of archives. Other keys
    /// are tags; setting an empty value removes them.
    QVariant value(const QString &key) const;
    void setValue(const QString &key, const QVariant &value);
    /// Sets the format, and removes the encoding settings of the previous one.
    void setFormat(const std::shared_ptr<const QMSoundFormat> &newFormat);

    /// Returns a text for the user that tells why the batch can't run, or an empty text if it can. This may
    /// have to wait for a network.
    QString problem() const;

    platform::Result<QByteArray> archive() const;
    /// Reads a batch. Tells the user if its format doesn't exist here. Call it on the main thread.
    static platform::Result<QMBatchProcessor> read(const QByteArray &archive);

    QMBatchProcessor() = default;
    explicit QMBatchProcessor(const platform::ArchiveDecoder &decoder);
    QStringList archivedClasses() const override { return {"QMBatchProcessor", "NSObject"}; }
    void encode(platform::ArchiveEncoder &encoder) const override;
};

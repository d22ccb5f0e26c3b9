#pragma once

#include "framework/effects/QMBatchAction.h"

#include <QCoreApplication>

class QMSoundFormat;

/// What a batch does with each file: a value, that batch documents keep.
class QMBatchProcessor : public platform::Archivable {
    Q_DECLARE_TR_FUNCTIONS(QMBatchProcessor)
public:
    std::vector<std::shared_ptr<QMBatchAction>> actions; ///< in their order
    /// Tags that replace those of the files. Texts may hold tokens. It also tells the format how to encode.
    QVariantMap metadata;
    std::shared_ptr<const QMSoundFormat> format; ///< null: each file keeps its own
    QString location;                            ///< a folder; empty: beside each file
    QString fileFilter;                          ///< a regular expression that names must match
    QString newName;                             ///< with tokens
    bool doFilterFiles = false;
    bool doChangeName = false;
    bool recursive = false; ///< with the files in subfolders
    bool hierarchy = false; ///< which lie in such subfolders afterwards, too
    bool deleteOriginal = false;
    bool removeArtwork = false;

    /// All but actions and format by the keys that archives have, for forms. Other keys are tags, which an
    /// empty value removes.
    QVariant value(const QString &key) const;
    void setValue(const QString &key, const QVariant &value);
    /// Leaves out what told another format how to encode.
    void setFormat(const std::shared_ptr<const QMSoundFormat> &newFormat);

    /// What keeps a run from beginning, for the user. Empty: nothing. It may have to wait for a network.
    QString problem() const;

    platform::Result<QByteArray> archive() const;
    /// The main thread's. It tells the user when there is no such format here.
    static platform::Result<QMBatchProcessor> read(const QByteArray &archive);

    QMBatchProcessor() = default;
    explicit QMBatchProcessor(const platform::ArchiveDecoder &decoder);
    QStringList archivedClasses() const override { return {"QMBatchProcessor", "NSObject"}; }
    void encode(platform::ArchiveEncoder &encoder) const override;
};

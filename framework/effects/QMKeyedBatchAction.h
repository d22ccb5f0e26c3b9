#pragma once

#include "framework/effects/QMStandardBatchAction.h"

/// One that has each of its settings under its own key in batch documents, as older ones do.
class QMKeyedBatchAction : public QMStandardBatchAction {
public:
    /// What is missing there is 0 or no, unless one of the last values stands for it.
    QMKeyedBatchAction(const QString &className, const QString &title, const QVariantMap &settings,
                       const QVariantMap &missing = {}) :
        QMStandardBatchAction(className, title, settings), _missing(missing) {}

    QString taskName() const override { return title(); }

    QStringList archivedClasses() const override { return QMBatchAction::archivedClasses(); }
    void encode(platform::ArchiveEncoder &encoder) const override;
    void decode(const platform::ArchiveDecoder &decoder) override;

private:
    const QVariantMap _missing;
};

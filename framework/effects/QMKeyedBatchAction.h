#pragma once

#include "framework/effects/QMStandardBatchAction.h"

/// An action whose settings are stored in batch documents each under its own key, as older actions do.
class QMKeyedBatchAction : public QMStandardBatchAction {
public:
    /// Settings that are missing in a document get their value from missing, or else 0 or false.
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

#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

struct QMGenerator;

/// Replaces the selection by a generated sound, or inserts it at the insertion point. "duration" is its
/// length in seconds. With "dursel", it is as long as the selection.
class QMGeneratorAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMGeneratorAction)
public:
    explicit QMGeneratorAction(const QString &className);

    /// Returns the length in frames of the track.
    static int64_t length(const QVariantMap &settings, const QMTrack &track,
                          const QMSoundSelection &selected);

    QString title() const override;
    QString nameWithSettings(const QVariant &) const override { return taskName(); }
    QString taskName() const override;
    QMSettingsDialog *makeController() const override;
    /// Returns true for an empty track, too.
    bool canChange(const QMTrack &, const QMSoundSelection &) const override { return _generator != nullptr; }

    /// Records "generator", "settings" and "name", unless it is silence.
    QVariant recorded() const override;
    void setRecorded(const QVariantMap &recorded) override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;

private:
    const QMGenerator *_generator; ///< null if the stored generator doesn't exist
};

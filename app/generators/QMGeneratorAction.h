#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

struct QMGenerator;

/// Puts new sound in the place of what is selected, or where nothing is. "duration" says how many seconds of
/// it, or "dursel" that it lasts as long as what is selected.
class QMGeneratorAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMGeneratorAction)
public:
    explicit QMGeneratorAction(const QString &className);

    /// In frames of the track.
    static int64_t length(const QVariantMap &settings, const QMTrack &track,
                          const QMSoundSelection &selected);

    QString title() const override;
    QString nameWithSettings(const QVariant &) const override { return taskName(); }
    QString taskName() const override;
    QMSettingsDialog *makeController() const override;
    /// Also an empty one.
    bool canChange(const QMTrack &, const QMSoundSelection &) const override { return _generator != nullptr; }

    /// But for silence, "generator", "settings" and "name".
    QVariant recorded() const override;
    void setRecorded(const QVariantMap &recorded) override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;

private:
    const QMGenerator *_generator; ///< null: something was stored that there isn't
};

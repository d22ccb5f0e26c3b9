#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

class QMSoundGenerator;

/// Puts new sound in the place of what is selected, or where nothing is. "duration" says how many seconds of
/// it, or "dursel" that it lasts as long as what is selected.
class QMGeneratorAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMGeneratorAction)
public:
    /// What kind of sound.
    struct Generator {
        QString title;        ///< in the menu
        QString name;         ///< of the task, and of what was done
        QVariantMap defaults; ///< settings
        std::function<QMSettingsDialog *(const Generator &generator)> makeController;
        /// Silence needs none: it costs nothing, however long.
        std::function<std::shared_ptr<QMSoundGenerator>(const QVariantMap &settings, int64_t length)> make =
            {};
    };
    explicit QMGeneratorAction(const Generator &generator);

    static int64_t length(const QVariantMap &settings, const QMTrack &track,
                          const QMSoundSelection &selected);

    QString nameWithSettings(const QVariant &) const override { return _generator.name; }
    QString taskName() const override { return _generator.name; }
    QMSettingsDialog *makeController() const override { return _generator.makeController(_generator); }
    /// Also an empty one.
    bool canChange(const QMTrack &, const QMSoundSelection &) const override { return true; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;

private:
    const Generator _generator;
};

#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

// Steps of batches that do with all tracks of a file what commands do with those of a document.

/// Mixes them into one.
class QMBounceAction : public QMBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMBounceAction)
public:
    QMBounceAction() : QMBatchAction("QMBounceAction", tr("Bounce Document")) {}
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;
};

/// Gives each of them one channel, or two.
class QMChannelsAction : public QMBatchAction {
public:
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;

protected:
    QMChannelsAction(const QString &className, const QString &title, int channels) :
        QMBatchAction(className, title), _channels(channels) {}

private:
    const int _channels;
};

class QMMakeMonoAction : public QMChannelsAction {
    Q_DECLARE_TR_FUNCTIONS(QMMakeMonoAction)
public:
    QMMakeMonoAction() : QMChannelsAction("QMMakeMonoAction", tr("Convert to Mono"), 1) {}
};

class QMMakeStereoAction : public QMChannelsAction {
    Q_DECLARE_TR_FUNCTIONS(QMMakeStereoAction)
public:
    QMMakeStereoAction() : QMChannelsAction("QMMakeStereoAction", tr("Convert to Stereo"), 2) {}
};

/// Gives the file another rate and depth. Its settings are those of QMSoundQualityController.
class QMQualityAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMQualityAction)
public:
    QMQualityAction();

    QString nameWithSettings(const QVariant &settings) const override;
    QMSettingsDialog *makeController() const override;
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;
    /// It suits whole files only.
    bool canChange(const QMTrack &, const QMSoundSelection &) const override { return false; }

protected:
    platform::Result<> apply(QMTrack &, const QMSoundSelection &, QMProcessing &) const override {
        return {};
    }
};

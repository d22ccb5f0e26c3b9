#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

// Steps of batches that work on all tracks of a file, as the document's commands do.

/// Mixes all tracks into one.
class QMBounceAction : public QMBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMBounceAction)
public:
    QMBounceAction() : QMBatchAction("QMBounceAction", tr("Bounce Document")) {}
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;
};

/// Converts each track to one channel, or to two.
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

/// Changes the sample rate and the depth. Its settings are those of QMSoundQualityController.
class QMQualityAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMQualityAction)
public:
    QMQualityAction();

    QString nameWithSettings(const QVariant &settings) const override;
    QMSettingsDialog *makeController() const override;
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &task) const override;
    /// Returns false, because the action only works on whole files.
    bool canChange(const QMTrack &, const QMSoundSelection &) const override { return false; }

protected:
    platform::Result<> apply(QMTrack &, const QMSoundSelection &, QMProcessing &) const override {
        return {};
    }
};

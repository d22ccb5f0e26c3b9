#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// Swaps the channels, inverts their phase, or moves a stereo sound to one side.
class QMStereoAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMStereoAction)
public:
    enum Type { SwapChannels = 0, InvertPhase = 1, Balance = 2 }; ///< as stored in batch documents
    explicit QMStereoAction(Type type = SwapChannels);

    QString title() const override;
    bool hasSettings() const override { return _type == Balance; }
    QMSettingsDialog *makeController() const override;
    bool canChange(const QMTrack &track, const QMSoundSelection &selected) const override;
    bool leaves(const QMTrack &track, const QMSoundSelection &selected) const override;

    void encode(platform::ArchiveEncoder &encoder) const override;
    void decode(const platform::ArchiveDecoder &decoder) override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;

private:
    int _type;
};

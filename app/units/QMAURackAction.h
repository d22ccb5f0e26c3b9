#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// Applies several effect units, one after the other. Its settings have a list of them under "effects".
class QMAURackAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMAURackAction)
public:
    QMAURackAction() :
        QMStandardBatchAction("QMAURackAction", tr("Effect Unit Rack"),
                              QVariantMap{{"effects", QVariantList()}}) {}

    QString taskName() const override { return tr("Apply Effect Unit Rack"); }
    QMSettingsDialog *makeController() const override;
    double approximateDuration() const override { return 4; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};

#pragma once

#include "framework/services/QMTaskController.h"

#include <QPointer>

class QMSoundLevelIndicator;

/// The task of a planned recording: its view has a level meter, too. To cancel it ends the recording.
class QMScheduleController : public QMTaskController {
    Q_DECLARE_TR_FUNCTIONS(QMScheduleController)
public:
    void setVolumeLevel(float level); ///< up to 25, as QMRecorderSource tells it

protected:
    std::unique_ptr<QMTaskView> makeView() override;

private:
    QPointer<QMSoundLevelIndicator> _volume;
};

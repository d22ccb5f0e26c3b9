#pragma once

#include "framework/services/QMTaskController.h"

#include <QPointer>

class QMSoundLevelIndicator;

/// The task of a planned recording. Its view also has a level meter. Cancelling the task ends the recording.
class QMScheduleController : public QMTaskController {
    Q_DECLARE_TR_FUNCTIONS(QMScheduleController)
public:
    void setVolumeLevel(float level); ///< with 25 as full scale, like the levels of QMRecorderSource

protected:
    std::unique_ptr<QMTaskView> makeView() override;

private:
    QPointer<QMSoundLevelIndicator> _volume;
};

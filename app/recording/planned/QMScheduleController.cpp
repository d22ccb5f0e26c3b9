#include "app/recording/planned/QMScheduleController.h"

#include "framework/controls/QMSoundLevelIndicator.h"
#include "framework/dialogs/QMConcreteTaskController.h"
#include "framework/services/QMTaskView.h"

#include <QToolButton>

void QMScheduleController::setVolumeLevel(float level) {
    if (_volume)
        _volume->setValue(level);
}

std::unique_ptr<QMTaskView> QMScheduleController::makeView() {
    _volume = new QMSoundLevelIndicator;
    _volume->setFixedHeight(12);
    auto view = QMConcreteTaskController::viewWithWidget(shared_from_this(), _volume);
    if (auto *cancel = _volume->parentWidget()->findChild<QToolButton *>("cancel"))
        cancel->setToolTip(tr("Stop now and open what was recorded"));
    return view;
}

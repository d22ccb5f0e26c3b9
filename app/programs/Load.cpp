#include "app/programs/QMDriverCommunicator.h"
#include "app/programs/QMSystemRecorderSourceFactory.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/base/FourChars.h"

void loadPrograms() {
    QMSoundSourceFactory::forPrograms = std::make_shared<QMSystemRecorderSourceFactory>();
    QMVelmoraController::sharedInstance().createMenuItem(
        platform::fourChars("newp"), QMDriverCommunicator::tr("Install Recording Output..."),
        "toggleInstallation:", &QMDriverCommunicator::sharedInstance());
}

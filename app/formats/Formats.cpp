#include "app/formats/QMAIFFFormat.h"
#include "app/formats/QMVelmoraFormat.h"
#include "app/formats/QMWaveFormat.h"
#include "framework/formats/QMSoundFormatManager.h"

/// The formats that the editor carries itself. The first that knows a file opens it.
void loadFormats() {
    QMSoundFormatManager &manager = QMSoundFormatManager::sharedInstance();
    manager.addFormat(std::make_shared<QMVelmoraFormat>());
    manager.addFormat(std::make_shared<QMWaveFormat>());
    manager.addFormat(std::make_shared<QMAIFFFormat>());
}

#include "plugins/flac/QMFlacFormat.h"

#include "framework/formats/CodecBundle.h"
#include "framework/formats/QMSoundFormatManager.h"

void loadPlug() { QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<QMFlacFormat>()); }

#pragma once

#include <QtGlobal>

/// The function that each codec bundle has to define. The editor calls it once, after loading the bundle:
///     void loadPlug() { QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<QMMp3Format>()); }
extern "C" Q_DECL_EXPORT void loadPlug();

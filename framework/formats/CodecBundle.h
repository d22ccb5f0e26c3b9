#pragma once

#include <QtGlobal>

/// A codec bundle defines this function, and the editor calls it once, when it has loaded the bundle:
///     void loadPlug() { QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<QMMp3Format>()); }
extern "C" Q_DECL_EXPORT void loadPlug();

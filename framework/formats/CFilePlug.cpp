#include "framework/formats/CFilePlug.h"

#include "framework/dialogs/QMFormatController.h"

bool CFilePlug::EditPersonalData(QVariantMap &settings, const CFormatDescriptor &format) const {
    return QMFormatController(format.settingsForm).runModalForPrefs(settings);
}

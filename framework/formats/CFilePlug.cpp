#include "framework/formats/CFilePlug.h"

#include "framework/dialogs/QMFormatController.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

QVariantMap CFormatDescriptor::settingsFor(const QVariantMap &metadata, const QMSoundQuality &quality) const {
    QVariantMap chosen = settings;
    if (const QVariantMap last = platform::UserDefaults::standard().value(settingsKey).toMap();
        !last.isEmpty())
        for (const QString &key : settings.keys())
            chosen[key] = last.value(key, chosen[key]);
    if (chosen.contains("QMBitdepth")) // more than the sound has are of no use
        chosen["QMBitdepth"] = std::min(chosen["QMBitdepth"].toInt(), 8 * quality.bytes());
    for (const QString &key : settings.keys())
        chosen[key] = metadata.value(key, chosen[key]);
    return chosen;
}

bool CFilePlug::EditPersonalData(QVariantMap &settings, const CFormatDescriptor &format) const {
    return QMFormatController(format.settingsForm).runModalForPrefs(settings);
}

#include "app/shell/Preferences.h"

#include "framework/services/DefaultSettings.h"
#include "platform/base/Log.h"
#include "platform/system/UserDefaults.h"

using platform::UserDefaults;

static constexpr const char *VersionKey = "QMImportedPrefsListVersion";
static constexpr int Version = 2;

static const char *const importedKeys[] = {
    "QMEqualizerSettings3",
    "QMEqualizerSettings5",
    "QMEqualizerSettings10",
    "QMLPSettings",
    "QMPersonalStations",
    "QMFavoriteStreams",
    "QMMp3Settings",
    "QMMultibandNoiseSettings5",
    "QMZoomLevel1",
    "QMZoomLevel2",
    "QMZoomLevel3",
    "QMZoomLevel4",
    "QMDisplayFollowsPlayback",
    "QMInvertScrollingBehaviour",
    "QMAlwaysShowPlayback",
    "QMNameTracks",
    "QMNumberHarmonics",
    "QMUpdateDisplayAfterRecording",
    "QMAverageDisplay",
    "QMCreateIndexPoints",
    "QMMinSizeView",
    "QMMaxThreadsBatch",
    "QMRemoveSchedules",
    "QMSmartEdit",
    "QMDenoisingSensitivity",
    "QMDenoisingAdaptive",
    "QMCheckFaithfulness",
    "QMFadingTime",
    "QMFadingType",
    "QMRecordImmediately",
    "QMCrossFadeL",
    "QMCrossFadeR",
};

static bool isMissingOrEmpty(const QVariant &value) {
    return !value.isValid() || (value.typeId() == QMetaType::QVariantList && value.toList().isEmpty()) ||
           (value.typeId() == QMetaType::QVariantMap && value.toMap().isEmpty());
}

void importOldPrefs(UserDefaults &defaults, const UserDefaults &earlier) {
    if (defaults.integer(VersionKey) >= Version)
        return;
    for (const char *key : importedKeys) {
        const QVariant value = earlier.value(key);
        if (value.isValid() && isMissingOrEmpty(defaults.value(key)))
            defaults.setValue(key, value);
    }
    defaults.setValue(VersionKey, Version);
}

void setupDefaults(UserDefaults &defaults) {
    if (defaults.boolean("QMTrashPrefs")) {
        qCInfo(platform::logger) << "Trash preferences";
        (void)defaults.clear(); // a failure is logged, and the next start tries again
        defaults.setValue(VersionKey, Version);
    }
    registerDefaultSettings(defaults);
}

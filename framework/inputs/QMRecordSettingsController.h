#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "framework/playback/QMChannelMap.h"

/// The sheet with the settings of a device: which of its channels belongs to each speaker, and what the
/// server lets one choose. All but the channels is changed at once. They are stored when the sheet ends,
/// which it also does when the device goes.
class QMRecordSettingsController : public QMGenericModalController {
    Q_OBJECT
public:
    /// Without a map of its own it shows the one that the user has set for the device.
    QMRecordSettingsController(const platform::AudioDevice &device, QMChannelMap::Direction direction,
                               const QVariantList &channelMap = {});
    ~QMRecordSettingsController() override;

    QVariantList channelMap() const;

    void cancel() override { ok(); } ///< there is nothing to take back
    void done(int answer) override;

private:
    void follow();
    void fillLists();
    void fillList(const char *name, const QList<std::pair<QString, QVariant>> &entries);

    class DeviceSettings;
    const std::unique_ptr<DeviceSettings> _settings;
};

/// The lengths of a turn to choose from: the least, the most, and the powers of two between them.
std::vector<int64_t> turnLengths(int64_t least, int64_t most);

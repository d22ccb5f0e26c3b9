#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "framework/playback/QMChannelMap.h"

/// The sheet with the settings of a device: the assignment of its channels to speakers, and the settings that
/// the server offers. The latter are applied at once; the channels are stored when the sheet closes. It also
/// closes when the device is unplugged.
class QMRecordSettingsController : public QMGenericModalController {
    Q_OBJECT
public:
    /// If channelMap is empty, the sheet shows the user's map for the device.
    QMRecordSettingsController(const platform::AudioDevice &device, QMChannelMap::Direction direction,
                               const QVariantList &channelMap = {});
    ~QMRecordSettingsController() override;

    QVariantList channelMap() const;

    void cancel() override { ok(); } ///< changes can't be taken back
    void done(int answer) override;

private:
    void follow();
    void fillLists();
    void fillList(const char *name, const QList<std::pair<QString, QVariant>> &entries);

    class DeviceSettings;
    const std::unique_ptr<DeviceSettings> _settings;
};

/// Returns the lengths of a turn to choose from: the shortest, the longest, and the powers of two between
/// them.
std::vector<int64_t> turnLengths(int64_t least, int64_t most);

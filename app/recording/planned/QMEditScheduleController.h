#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "platform/desktop/Settings.h"

class QMSoundDeviceController;
class QMSoundFormat;

/// The sheet of one planned recording.
class QMEditScheduleController : public QMGenericModalController {
    Q_OBJECT
public:
    explicit QMEditScheduleController(const QVariantMap &schedule);
    ~QMEditScheduleController() override;

    /// As the user has set it, after OK.
    const QVariantMap &schedule() const { return _settings.values(); }

protected:
    bool validateDialog() override;

private:
    void prepareFormats();
    void adjustDeviceController();
    void takeDevice();
    void showFormat();
    void doSettings();
    std::shared_ptr<const QMSoundFormat> format() const;

    platform::DictionarySettings _settings;
    QMSoundDeviceController *const _device;
    const QVariantMap _program; ///< that the user has chosen elsewhere
};

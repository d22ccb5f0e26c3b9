#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "platform/desktop/Settings.h"

class QMSoundDeviceController;
class QMSoundFormat;

/// The sheet for editing a planned recording.
class QMEditScheduleController : public QMGenericModalController {
    Q_OBJECT
public:
    explicit QMEditScheduleController(const QVariantMap &schedule);
    ~QMEditScheduleController() override;

    /// Returns the schedule with the user's changes. Call it after OK.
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
    const QVariantMap _program; ///< the program that the user has chosen in other windows
};

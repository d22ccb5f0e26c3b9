#pragma once

#include "framework/inputs/QMDeviceDescription.h"
#include "platform/audio/Devices.h"

#include <functional>
#include <optional>

class QMRecorderSource;
class QWidget;

/// Makes recorder sources for one kind of input, and knows the settings that it has. The main thread's.
class QMSoundSourceFactory {
public:
    virtual ~QMSoundSourceFactory() = default;

    /// What other programs play, and favourite stations, are in the list of inputs once their features have
    /// said who makes sources for them.
    static std::shared_ptr<QMSoundSourceFactory> forPrograms, forStations;

    /// No: its row can't be chosen.
    virtual bool canUseInstance(const QMDeviceDescription &) const { return true; }

    /// Settings are for recordings that have their own, such as planned ones.
    std::shared_ptr<QMRecorderSource> sourceForDescription(const QMDeviceDescription &description,
                                                           const QVariantMap &settings = {});

    /// Where the user changes the settings; belongs to its caller. Null: there are none.
    virtual QWidget *makeSettingsView() { return nullptr; }
    /// What a property list can hold, so that a planned recording keeps it.
    const QVariantMap &settings() const { return _settings; }
    /// Who has a source with other ones decides when to make a new one: not in the middle of a recording.
    virtual void setSettings(const QVariantMap &settings);
    static constexpr const char *SettingsChanged =
        "QMSoundSourceFactory-Settings"; ///< a notice without an object

protected:
    virtual std::shared_ptr<QMRecorderSource> makeSource() = 0;

private:
    QVariantMap _settings;
};

/// For sources that need nothing but their description:
///
///     std::make_shared<QMSimpleSoundSourceFactory>([] { return std::make_shared<QMInternetStreamSource>();
///     })
class QMSimpleSoundSourceFactory : public QMSoundSourceFactory {
public:
    explicit QMSimpleSoundSourceFactory(std::function<std::shared_ptr<QMRecorderSource>()> make) :
        _make(std::move(make)) {}

private:
    std::shared_ptr<QMRecorderSource> makeSource() override { return _make(); }

    const std::function<std::shared_ptr<QMRecorderSource>()> _make;
};

/// For devices. Their settings are the channel map ("channels"); one that isn't set is the user's for the
/// device.
class QMSoundRecorderSourceFactory : public QMSoundSourceFactory,
                                     public std::enable_shared_from_this<QMSoundRecorderSourceFactory> {
public:
    /// Without a device it is for the default one.
    QMSoundRecorderSourceFactory(std::optional<platform::AudioDevice> device,
                                 QMDeviceDescription::Direction direction) :
        _device(std::move(device)), _direction(direction) {}

    QWidget *makeSettingsView() override;

private:
    std::shared_ptr<QMRecorderSource> makeSource() override;
    void runSettings(QWidget *window);

    const std::optional<platform::AudioDevice> _device;
    const QMDeviceDescription::Direction _direction;
};

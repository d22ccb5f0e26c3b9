#pragma once

#include "framework/inputs/QMDeviceDescription.h"
#include "platform/audio/Devices.h"

#include <functional>
#include <optional>

class QMRecorderSource;
class QWidget;

/// Creates recorder sources for one kind of input, and holds its settings. Main thread only.
class QMSoundSourceFactory {
public:
    virtual ~QMSoundSourceFactory() = default;

    /// The factories for the sound of other programs and for favourite stations. The features set them, and
    /// only then are these inputs listed.
    static std::shared_ptr<QMSoundSourceFactory> forPrograms, forStations;

    /// Returns false if the entry can't be chosen.
    virtual bool canUseInstance(const QMDeviceDescription &) const { return true; }

    /// Creates a source with these settings only: pass settings() for those of the factory. A source without
    /// settings follows what the user chooses for the input.
    std::shared_ptr<QMRecorderSource> sourceForDescription(const QMDeviceDescription &description,
                                                           const QVariantMap &settings = {});

    /// Creates a widget for changing the settings, which the caller owns, or returns null if there are none.
    virtual QWidget *makeSettingsView() { return nullptr; }
    /// Returns settings of types that property lists support, so that planned recordings can store them.
    const QVariantMap &settings() const { return _settings; }
    /// Existing sources keep their old settings. Their owners decide when to create new ones, which isn't
    /// possible during a recording.
    virtual void setSettings(const QVariantMap &settings);
    static constexpr const char *SettingsChanged =
        "QMSoundSourceFactory-Settings"; ///< a notice without an object

protected:
    virtual std::shared_ptr<QMRecorderSource> makeSource() = 0;

private:
    QVariantMap _settings;
};

/// A factory for sources that need only their description:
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

/// The factory for devices. Their settings are the channel map ("channels"); if it isn't set, the user's map
/// for the device is used.
class QMSoundRecorderSourceFactory : public QMSoundSourceFactory,
                                     public std::enable_shared_from_this<QMSoundRecorderSourceFactory> {
public:
    /// Without a device, the factory is for the default one.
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

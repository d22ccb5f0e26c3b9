#pragma once

#include "framework/inputs/QMBufferedRecorderSource.h"
#include "platform/audio/StreamPosition.h"
#include "platform/events/Notifications.h"
#include "platform/system/Session.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QObject>

/// Records from an input device. All sources for the same device share one stream. Keeps the machine awake
/// while it is running.
class QMSoundRecorderSource : public QObject, public QMBufferedRecorderSource {
    Q_DECLARE_TR_FUNCTIONS(QMSoundRecorderSource)
public:
    QMSoundRecorderSource();
    ~QMSoundRecorderSource() override;

    void setDevice(const QMDeviceDescription &description) override;
    void setSettings(const QVariantMap &settings) override; ///< "channels" is the channel map
    void setConfiguration(int configuration) override;

    std::optional<platform::Error> problem() const override;

    bool canPlayThrough() const override { return true; }

    bool canSetVolume(int side) const override;
    float volume(int side) const override;
    platform::Result<> setVolume(int side, float volume) override;
    bool volumesLocked() const override { return _volumesLocked; }
    void setVolumesLocked(bool locked) override;

    QString hardwareQuality() const override;
    void adjustHardwareToRate(double rate) override;

protected:
    /// Changes to another input, given by its id in an AudioRoute, while the sound continues for the pulling
    /// thread.
    void moveTo(const QString &id);

    platform::Result<> startPushing() override;
    void stopPushing() override;

private:
    /// The settings for the device's thread.
    struct Routing {
        int configuration;
        QMChannelMap map;
    };

    std::optional<platform::AudioDevice> inputDevice() const;
    platform::Result<> openDevice();
    void follow();
    void followSettings(const platform::Notice &) { updateRouting(); }
    void updateRouting();
    QMChannelMap channelMap() const;
    void tell() { platform::Notifications::post(Changed, shared_from_this()); }
    void tellRate();
    platform::Result<> setVolumes(const std::array<float, 2> &volumes);

    void hear(const platform::AudioTurn &heard);
    platform::AudioBuffers select(const platform::AudioTurn &turn, const Routing &routing) const;

    QString _id; ///< of the device, or AudioRoute::Default
    QVariantList _channels;
    double _knownRate = 0; ///< of the device; 0 while unknown
    bool _volumesLocked = true;
    /// The volumes last sent to the device, which needs a moment to apply them.
    std::array<float, 2> _askedVolumes = {};
    QElapsedTimer _asked; ///< the time since then
    platform::Published<Routing> _routing;
    platform::StreamPosition _position; ///< counts over all streams; used by the device's thread
    const platform::AudioBlock _mix;    ///< a buffer for channels that are mixed from two
    std::unique_ptr<platform::KeepAwake> _keepAwake;
    std::unique_ptr<platform::AudioStream> _stream; ///< null while stopped, or while there is no device
};

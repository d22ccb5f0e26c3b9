#pragma once

#include "framework/inputs/QMBufferedRecorderSource.h"
#include "platform/audio/StreamPosition.h"
#include "platform/events/Notifications.h"
#include "platform/system/Session.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QObject>

/// What an input device hears. It is opened with all others who hear the same device, and keeps the machine
/// awake meanwhile.
class QMSoundRecorderSource : public QObject, public QMBufferedRecorderSource {
    Q_DECLARE_TR_FUNCTIONS(QMSoundRecorderSource)
public:
    QMSoundRecorderSource();
    ~QMSoundRecorderSource() override;

    void setDevice(const QMDeviceDescription &description) override;
    void setSettings(const QVariantMap &settings) override; ///< "channels": the channel map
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
    /// Hears another input from now on, by its id in an AudioRoute. Who pulls doesn't notice.
    void moveTo(const QString &id);

    platform::Result<> startPushing() override;
    void stopPushing() override;

private:
    /// What the device's thread knows.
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
    double _knownRate = 0; ///< of the device; 0: not yet
    bool _volumesLocked = true;
    std::array<float, 2> _askedVolumes = {}; ///< of the device, which takes a moment
    QElapsedTimer _asked;                    ///< since then
    platform::Published<Routing> _routing;
    platform::StreamPosition _position; ///< of all streams together; the device's thread's
    const platform::AudioBlock _mix;    ///< for channels that are made of two
    std::unique_ptr<platform::KeepAwake> _keepAwake;
    std::unique_ptr<platform::AudioStream> _stream; ///< null: stopped, or there is no device yet
};

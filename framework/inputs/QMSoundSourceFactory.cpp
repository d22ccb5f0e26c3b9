#include "framework/inputs/QMSoundSourceFactory.h"

#include "framework/controls/QMWiderButton.h"
#include "framework/inputs/QMRecordSettingsController.h"
#include "framework/inputs/QMSoundRecorderSource.h"
#include "platform/events/Notifications.h"

#include <QCoreApplication>

std::shared_ptr<QMSoundSourceFactory> QMSoundSourceFactory::forPrograms, QMSoundSourceFactory::forStations;

std::shared_ptr<QMRecorderSource>
QMSoundSourceFactory::sourceForDescription(const QMDeviceDescription &description,
                                           const QVariantMap &settings) {
    const auto source = makeSource();
    source->setSettings(settings);
    source->setDevice(description);
    return source;
}

void QMSoundSourceFactory::setSettings(const QVariantMap &settings) {
    _settings = settings;
    platform::Notifications::post(SettingsChanged, nullptr);
}

std::shared_ptr<QMRecorderSource> QMSoundRecorderSourceFactory::makeSource() {
    return std::make_shared<QMSoundRecorderSource>();
}

QWidget *QMSoundRecorderSourceFactory::makeSettingsView() {
    if (!_device)
        return nullptr;
    auto *button =
        new QMWiderButton(QCoreApplication::translate("QMSoundSourceFactory", "Advanced Settings..."));
    const auto run = [self = weak_from_this(), button] {
        if (const auto factory = self.lock())
            factory->runSettings(button);
    };
    QObject::connect(button, &QPushButton::clicked, button, run);
    return button;
}

void QMSoundRecorderSourceFactory::runSettings(QWidget *window) {
    auto *panel = new QMRecordSettingsController(*_device, _direction, settings()["channels"].toList());
    panel->runModalWithParent(window, [self = weak_from_this(), panel](auto) {
        if (const auto factory = self.lock())
            factory->setSettings({{"channels", panel->channelMap()}});
    });
}

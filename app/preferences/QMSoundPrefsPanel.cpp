#include "app/preferences/QMSoundPrefsPanel.h"

#include "framework/inputs/QMSoundDeviceController.h"
#include "platform/audio/Devices.h"
#include "platform/desktop/Settings.h"

#include <QLabel>

QMSoundPrefsPanel::QMSoundPrefsPanel() :
    QMBasicPrefsPanel("SoundPrefPane"),
    _output(findChild<QMSoundDeviceController *>("output")),
    _input(findChild<QMSoundDeviceController *>("input")) {
    connect(_output, &QMSoundDeviceController::deviceChosen, this, [this](const QMDeviceDescription &device) {
        controls().setValue("QMOutputDeviceSummary", device.summary());
        controls().setValue("QMOutputDevice",
                            QVariantMap{{"UID", device.text("id")}, {"source", device.text("source")}});
    });
    connect(_input, &QMSoundDeviceController::deviceChosen, this, [this](const QMDeviceDescription &device) {
        controls().setValue("QMInputDeviceSummary", device.summary());
    });
    for (auto *list : {_output, _input}) // if the chosen device is missing, another one is in use
        connect(list, &QMSoundDeviceController::listChanged, this, &QMSoundPrefsPanel::didSelect);
}

/// Updates the lists, because other windows may have chosen other devices.
void QMSoundPrefsPanel::didSelect() {
    const platform::Result<> available = platform::Devices::shared().areAvailable();
    auto *problem = findChild<QLabel *>("problem");
    problem->setText(available ? QString() : available.error().text);
    problem->setVisible(!available);
    _output->setDirection(QMChannelMap::Output);
    _input->setDirection(QMChannelMap::Input);
}

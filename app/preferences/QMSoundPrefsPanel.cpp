#include "app/preferences/QMSoundPrefsPanel.h"

#include "framework/inputs/QMSoundDeviceController.h"
#include "platform/desktop/Settings.h"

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
    _output->setDirection(QMChannelMap::Output);
    _input->setDirection(QMChannelMap::Input);
}

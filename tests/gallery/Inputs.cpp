#include "tests/gallery/Inputs.h"

#include "framework/inputs/QMRecordSettingsController.h"
#include "framework/inputs/QMSoundDeviceController.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "platform/audio/Devices.h"

#include <QLayout>

using platform::AudioDevice;

namespace {

/// What a studio has.
class Studio : public platform::Devices {
public:
    std::vector<AudioDevice> list() const override {
        const QStringList stereo = {"FL", "FR"};
        return {{.id = "pci",
                 .name = "Built-in Audio",
                 .connection = "pci",
                 .outputs = {},
                 .inputs = stereo,
                 .rate = 48000,
                 .rates = {48000},
                 .ports = {"Internal Microphone", "Headset Microphone"},
                 .port = "Internal Microphone"},
                {.id = "usb",
                 .name = "Studio 8 Interface",
                 .maker = "Maker",
                 .model = "S8",
                 .connection = "usb",
                 .inputs = {"AUX0", "AUX1", "AUX2", "AUX3", "AUX4", "AUX5", "AUX6", "AUX7"},
                 .rate = 96000,
                 .rates = {44100, 48000, 96000},
                 .bits = 24},
                {.id = "headset",
                 .name = "Headset",
                 .connection = "bluetooth",
                 .inputs = {"MONO"},
                 .rate = 16000}};
    }
    std::vector<platform::AudioProgram> programs() const override {
        return {{"firefox", "Firefox", "firefox"}, {"player", "Player", {}}};
    }
    QString defaultOutput() const override { return {}; }
    QString defaultInput() const override { return "pci"; }
    platform::Result<std::unique_ptr<platform::AudioStream>> open(const platform::AudioRoute &,
                                                                  platform::AudioStream::Turn) override {
        return platform::Error{"Studio", 1, "Nobody plays here."};
    }
    platform::Result<> setVolumes(const QString &, const std::vector<float> &) override { return {}; }
    platform::Result<> setPort(const QString &, const QString &) override { return {}; }
};

} // namespace

void openStudio() {
    static Studio studio;
    platform::Devices::replaceShared(&studio);
}

static QWidget *panelOf(size_t device) {
    openStudio();
    auto *panel = new QMRecordSettingsController(Studio().list()[device], QMChannelMap::Input);
    panel->runNonmodal();
    return panel;
}

static QWidget *chooserWith(const QString &source) {
    openStudio();
    auto *chooser = new QMSoundDeviceController;
    chooser->setAttribute(Qt::WA_DeleteOnClose);
    chooser->setDirection(QMChannelMap::Input);
    for (const QMDeviceDescription &device : deviceList(QMChannelMap::Input))
        if (device.text("id").contains(source))
            chooser->select(device);
    chooser->layout()->setContentsMargins(12, 12, 12, 12);
    chooser->resize(580, 260);
    chooser->show();
    return chooser;
}

QWidget *deviceChooser() { return chooserWith("usb"); }

QWidget *programChooser() {
    QMSoundSourceFactory::forPrograms->setSettings({{"bundleID", "firefox"}, {"name", "Firefox"}});
    return chooserWith("loopbackOutput");
}

QWidget *devicePanel() { return panelOf(1); }
QWidget *devicePanelOfMicrophone() { return panelOf(0); }

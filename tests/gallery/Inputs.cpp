/*
 * Replaces the shared audio devices by an invented studio, and opens choosers and panels on it.
 * openStudio() comes first in the helpers, so that what they build finds these devices. When a
 * stream is opened with an input, Studio::open() makes a Notes object, whose timer hands a block
 * of computed sound to the caller's function every 10 ms. The sound is made on the thread whose
 * event loop drives that timer.
 */
#include "tests/gallery/Inputs.h"

#include "framework/inputs/QMRecordSettingsController.h"
#include "framework/inputs/QMSoundDeviceController.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "platform/audio/Devices.h"

#include <QLayout>
#include <QTimer>
#include <cmath>
#include <numbers>

using platform::AudioDevice;

namespace {

/// A microphone that hears a few notes. Its thread is the main one.
class Notes : public platform::AudioStream {
public:
    explicit Notes(Turn turn) : _turn(std::move(turn)) {
        QObject::connect(&_timer, &QTimer::timeout, [this] { play(); });
        // 480 frames at 48000 Hz last 10 ms, so the timer keeps step with the rate.
        _timer.start(10);
    }
    platform::AudioRoute current() const override { return {.input = "pci"}; }

private:
    void play() {
        const platform::AudioBlock block(platform::StreamDescription::native(48000, 2), 480);
        for (int64_t i = 0; i < 480; ++i) {
            // Each half second starts a new note: beat falls back to 0, and the factor for the
            // loudness drops from 0.5 to about 0.11 before the next, as exp(-1.5) is 0.22.
            // Counting from _position keeps the waves unbroken between blocks.
            const double time = double(_position + i) / 48000, beat = std::fmod(time, 0.5);
            for (int channel = 0; channel < 2; ++channel) {
                double sum = 0;
                // The sum of these 19 harmonics stays below 1.86, so half of it stays within 1.
                // The channels have 220 and 330 Hz, and the highest harmonic, 19 * 330 = 6270 Hz,
                // is far below half the rate.
                for (int harmonic = 1; harmonic < 20; ++harmonic)
                    sum +=
                        std::sin(2 * std::numbers::pi * (220 + 110 * channel) * harmonic * time) / harmonic;
                block.buffers().samples<float>(channel)[i] = float(0.5 * std::exp(-3 * beat) * sum);
            }
        }
        // The block lives only in this call, so its buffers are good for no longer than the turn
        // takes.
        _turn({.input = block.buffers(),
               .frames = 480,
               .position = _position,
               .rate = 48000,
               .captured = std::chrono::steady_clock::now()});
        _position += 480;
    }

    const Turn _turn;
    int64_t _position = 0;
    // Declared last and so destroyed first: no tick can come once _turn is gone.
    QTimer _timer;
};

/// What a studio has.
class Studio : public platform::Devices {
public:
    // The order counts, as panelOf() picks by place: 0 is the built-in microphone, 1 the interface
    // with eight inputs.
    std::vector<AudioDevice> list() const override {
        const QStringList stereo = {"FL", "FR"};
        return {{.id = "pci",
                 .name = "Built-in Audio",
                 .connection = "pci",
                 .outputs = {},
                 .inputs = stereo,
                 .rate = 48000,
                 .rates = {48000},
                 .volumes = {0.8F, 0.8F},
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
    platform::Result<std::unique_ptr<platform::AudioStream>> open(const platform::AudioRoute &route,
                                                                  platform::AudioStream::Turn turn) override {
        // A route without an input gets an error, in line with the empty defaultOutput().
        if (route.input.isEmpty())
            return platform::Error{"Studio", 1, "Nobody plays here."};
        return std::unique_ptr<platform::AudioStream>(std::make_unique<Notes>(std::move(turn)));
    }
    // Nothing is stored, so list() goes on telling 0.8 and the internal microphone.
    platform::Result<> setVolumes(const QString &, const std::vector<float> &) override { return {}; }
    platform::Result<> setPort(const QString &, const QString &) override { return {}; }
};

} // namespace

void openStudio() {
    // Static, since its address is handed over and used after the return. Later calls give the
    // same one.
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
    // Part of the id is enough. Should several match, select() is called for each in their order.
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
    // Set before the chooser is built. The id is that of the first entry in Studio::programs().
    QMSoundSourceFactory::forPrograms->setSettings({{"bundleID", "firefox"}, {"name", "Firefox"}});
    return chooserWith("loopbackOutput");
}

QWidget *devicePanel() { return panelOf(1); }
QWidget *devicePanelOfMicrophone() { return panelOf(0); }

#include "framework/inputs/QMSoundDeviceController.h"
#include "framework/inputs/QMRecordSettingsController.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "framework/playback/QMDeviceWish.h"
#include "framework/playback/QMOutputDevice.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/FakeDevices.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QTableView>
#include <QtTest>
#include <gmock/gmock.h>

using namespace testing;
using platform::AudioDevice;

namespace {

const AudioDevice Box = {.id = "box",
                         .name = "Box",
                         .inputs = {"FL", "FR", "RL", "RR"},
                         .rate = 48000,
                         .rates = {44100, 48000},
                         .ports = {"Line", "Microphone"},
                         .port = "Line"};

void press(QWidget &widget, int key) { QTest::keyClick(&widget, Qt::Key(key)); }

TEST(QMSoundDeviceController, KeepsWhatTheUserHasChosen) {
    FakeDevices devices;
    devices.plugIn(Box);
    QMSoundDeviceController chooser;
    chooser.setDirection(QMChannelMap::Input);
    QStringList chosen;
    QObject::connect(&chooser, &QMSoundDeviceController::deviceChosen,
                     [&](const QMDeviceDescription &device) { chosen.append(device.text("source")); });
    const auto selected = [&] {
        const QMDeviceDescription *device = chooser.deviceDescription();
        return device ? device->text("device") + ' ' + device->text("source") : QString();
    };
    EXPECT_EQ(selected(), "Default Device Default Input");
    auto *table = chooser.findChild<QTableView *>();
    press(*table, Qt::Key_Down);
    press(*table, Qt::Key_Down);
    EXPECT_EQ(selected(), "Box Microphone");
    EXPECT_EQ(chosen, QStringList({"Line", "Microphone"}));

    devices.plugIn({.id = "another", .name = "Another", .inputs = {"MONO"}, .rate = 48000});
    EXPECT_EQ(selected(), "Box Microphone");
    const int rows = table->model()->rowCount();
    devices.unplug("box");
    EXPECT_EQ(selected(), "Box Microphone");
    devices.plugIn(Box);
    EXPECT_EQ(selected(), "Box Microphone");
    EXPECT_EQ(table->model()->rowCount(), rows);
    EXPECT_EQ(chosen.size(), 2) << "the user did nothing";
}

TEST(QMSoundDeviceController, TellsAReaderForWhatItsDevicesAre) {
    FakeDevices devices;
    QMSoundDeviceController chooser;
    for (const auto &[direction, name] :
         {std::pair(QMChannelMap::Output, "Playback Devices"), {QMChannelMap::Input, "Recording Devices"}}) {
        chooser.setDirection(direction);
        EXPECT_EQ(chooser.findChild<QTableView *>()->accessibleName(), name);
    }
}

TEST(QMSoundDeviceController, RefusesWhatCannotBeUsed) {
    class Busy : public QMSoundSourceFactory {
        bool canUseInstance(const QMDeviceDescription &) const override { return false; }
        std::shared_ptr<QMRecorderSource> makeSource() override { return nullptr; }
    };
    FakeDevices devices;
    QMSoundSourceFactory::forPrograms = std::make_shared<Busy>();
    QMSoundDeviceController chooser;
    chooser.setDirection(QMChannelMap::Input);
    press(*chooser.findChild<QTableView *>(), Qt::Key_Down);
    EXPECT_EQ(chooser.deviceDescription()->text("source"), "Microphone");
    QMSoundSourceFactory::forPrograms.reset();
}

TEST(QMRecordSettingsController, ChangesTheDevice) {
    FakeDevices devices;
    devices.plugIn(Box);
    const QPointer panel = new QMRecordSettingsController(Box, QMChannelMap::Input);
    panel->runNonmodal();
    const auto choose = [&](const char *list, const QString &text) {
        auto *box = panel->findChild<QComboBox *>(list);
        const int index = box->findText(text);
        EXPECT_GE(index, 0) << list;
        box->setCurrentIndex(index);
        Q_EMIT box->activated(index);
    };
    choose("dataSource", "Microphone");
    choose("rate", "44100 Hz");
    choose("bufferSize", "256 frames");
    EXPECT_EQ(deviceWithId("box")->port, "Microphone");
    EXPECT_EQ(QMDeviceWish::forDevice(Box, QMChannelMap::Input), (QMDeviceWish{44100, 256}));

    choose("fl", "3 - bl");
    EXPECT_EQ(QMChannelMap::forDevice(Box, QMChannelMap::Input).channels[0], 0);
    devices.unplug("box"); // this also closes the sheet
    EXPECT_EQ(panel->result(), QMGenericModalController::OK);
    EXPECT_EQ(QMChannelMap::forDevice(Box, QMChannelMap::Input).channels[0], 2);
    for (const QString key : {"QMInputMapbox", "QMInputWishbox"})
        platform::UserDefaults::standard().setValue(key, {});
}

TEST(QMRecordSettingsController, OffersLengthsOfTurns) {
    EXPECT_THAT(turnLengths(14, 4096), ElementsAre(14, 16, 32, 64, 128, 256, 512, 1024, 2048, 4096));
    EXPECT_THAT(turnLengths(32, 1000), ElementsAre(32, 64, 128, 256, 512, 1000));
    EXPECT_THAT(turnLengths(0, 4), ElementsAre(1, 2, 4));
    EXPECT_THAT(turnLengths(64, 64), ElementsAre(64));
}

} // namespace

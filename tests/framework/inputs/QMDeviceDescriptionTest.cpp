#include "framework/inputs/QMDeviceDescription.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/FakeDevices.h"

#include <gmock/gmock.h>

using namespace testing;
using platform::UserDefaults;

namespace {

/// Returns "SOURCE, DEVICE, PORT: ID" for each row of the list.
std::vector<std::string> rows(QMDeviceDescription::Direction direction) {
    std::vector<std::string> rows;
    for (const QMDeviceDescription &device : deviceList(direction))
        rows.push_back(
            QString("%1, %2, %3: %4")
                .arg(device.text("source"), device.text("device"), device.text("port"), device.summary())
                .toStdString());
    return rows;
}

platform::AudioDevice box(const QString &id, const QStringList &inputs) {
    return {.id = id,
            .name = "Box",
            .model = "B4",
            .connection = "usb",
            .inputs = inputs,
            .rate = 48000,
            .ports = {"Line", "Microphone"},
            .port = "Microphone"};
}

TEST(QMDeviceDescription, ListsWhatCanBeChosen) {
    FakeDevices devices;
    devices.plugIn(box("box", {"FL", "FR"}));
    EXPECT_THAT(rows(QMChannelMap::Input),
                ElementsAre("Default Input, Default Device, System: defaultInput",
                            "Line, Box, USB: QMType:B4:2:0\nbox", "Microphone, Box, USB: QMType:B4:2:0\nbox",
                            "Microphone, Microphone, : microphone"));
    EXPECT_THAT(
        rows(QMChannelMap::Output),
        ElementsAre("Default Output, Default Device, System: defaultOutput", "Speaker, Speaker, : speaker"));
}

TEST(QMDeviceDescription, IsNamedWithWhatTellsItFromOthers) {
    FakeDevices devices;
    devices.plugIn(box("box", {"FL", "FR"}));
    QStringList titles;
    for (const QMDeviceDescription &device : deviceList(QMChannelMap::Input))
        titles += device.title();
    titles += QMDeviceDescription::forStation({{"stream", "Night Radio"}, {"url", "night.example"}}, nullptr)
                  .title();
    EXPECT_EQ(titles, QStringList({"Default Input (Microphone)", "Line (Box)", "Microphone (Box)",
                                   "Microphone", "Night Radio (Internet Stream)"}));
}

TEST(QMDeviceDescription, IsFoundAgainInOtherCircumstances) {
    FakeDevices devices;
    devices.plugIn(box("box", {"FL", "FR"}));
    const auto find = [](const QString &summary) {
        UserDefaults::standard().setValue("QMInputDeviceSummary", summary);
        return defaultDevice(QMChannelMap::Input);
    };
    EXPECT_EQ(find("QMType:B4:2:0\nbox").text("source"), "Microphone") << "the port in use";
    EXPECT_EQ(find("QMType:B4:8:0\nbox").text("source"), "Microphone") << "it had more channels";
    EXPECT_EQ(find("QMType:B4:2:0\nother").summary(), "defaultInput");
    EXPECT_EQ(find("microphone").text("source"), "Microphone");
    UserDefaults::standard().setValue("QMInputDeviceSummary", {});
}

TEST(QMDeviceDescription, LetsNoStationSayWhoPlaysIt) {
    class Nobody : public QMSoundSourceFactory {
        std::shared_ptr<QMRecorderSource> makeSource() override { return nullptr; }
    };
    FakeDevices devices;
    QMSoundSourceFactory::forStations = std::make_shared<Nobody>();
    UserDefaults::standard().setValue(
        "QMFavoriteStreams", QVariantList{QVariantMap{{"url", "http://night.example"},
                                                      {"stream", "Night Radio"},
                                                      {"id", "defaultInput"},
                                                      {"sourceFactory", "QMSoundRecorderSourceFactory"},
                                                      {"device", "Somewhere"}}});
    const QMDeviceDescription station = deviceList(QMChannelMap::Input).back();
    EXPECT_EQ(station.factory, QMSoundSourceFactory::forStations);
    EXPECT_EQ(station.summary(), "http://night.example");
    EXPECT_EQ(station.text("source"), "Night Radio");
    EXPECT_EQ(station.text("device"), "Somewhere");
    QMSoundSourceFactory::forStations.reset();
    UserDefaults::standard().setValue("QMFavoriteStreams", {});
}

} // namespace

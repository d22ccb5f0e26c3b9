#include "framework/playback/QMChannelMap.h"

#include "platform/system/UserDefaults.h"

#include <gtest/gtest.h>

using Channels = std::array<int, 6>;

TEST(QMChannelMap, GivesEverySpeakerAChannelThatIsThere) {
    const struct {
        int available;
        Channels channels;
        int layout;
    } cases[] = {{1, {0, 0, 0, 0, 0, 0}, 2},
                 {2, {0, 1, 0, 1, 0, 0}, 2},
                 {4, {0, 1, 2, 3, 0, 0}, 4},
                 {8, {0, 1, 2, 3, 4, 5}, 6}};
    for (const auto &[available, channels, layout] : cases) {
        EXPECT_EQ(QMChannelMap::inOrder(available).channels, channels) << available;
        EXPECT_EQ(QMChannelMap::inOrder(available).layout(), layout) << available;
    }
}

TEST(QMChannelMap, GoesByTheNamesOfTheChannels) {
    const std::pair<QStringList, Channels> cases[] = {
        {{"FL", "FR", "FC", "LFE", "RL", "RR"}, {0, 1, 4, 5, 2, 3}},
        {{"FL", "FR", "FC", "LFE", "SL", "SR"}, {0, 1, 4, 5, 2, 3}},
        {{"FL", "FR", "LFE"}, {0, 1, 0, 1, 0, 2}},
        {{"AUX0", "AUX1", "AUX2", "AUX3"}, {0, 1, 2, 3, 0, 0}},
    };
    for (const auto &[names, channels] : cases)
        EXPECT_EQ(QMChannelMap::byNames(names).channels, channels) << names.join(' ').toStdString();
}

TEST(QMChannelMap, IsKeptForEachDirectionOfADevice) {
    platform::AudioDevice device{.id = "box", .model = "B4", .outputs = {"1", "2"}};
    device.inputs = {"1", "2", "3", "4"};
    QMChannelMap map = QMChannelMap::forDevice(device, QMChannelMap::Input);
    map.channels = {3, 2, 1, 0, 0, 0};
    map.store(device, QMChannelMap::Input);

    EXPECT_EQ(QMChannelMap::forDevice(device, QMChannelMap::Input).channels, map.channels);
    EXPECT_EQ(QMChannelMap::forDevice(device, QMChannelMap::Output).channels, (Channels{0, 1, 0, 1, 0, 0}));
    EXPECT_TRUE(platform::UserDefaults::standard().value("QMInputMapQMType:B4:4:2\nbox").isValid());
}

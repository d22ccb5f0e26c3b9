#include "framework/model/QMSoundQuality.h"
#include "framework/model/QMSoundSelection.h"

#include <gtest/gtest.h>

TEST(QMSoundQuality, FromSettingsIsAlwaysOneThatADocumentCanHave) {
    const struct {
        QVariantMap settings;
        QMSoundQuality quality;
    } cases[] = {
        {{}, {44100, 2, 2}},
        {{{"rate", 100}, {"bits", 12}, {"channels", 6}}, {500, 1, 2}},
        {{{"rate", 1e9}, {"bits", 40}, {"channels", 0}}, {512000, 4, 1}},
        {{{"rate", 48000.0}, {"bits", 24}, {"channels", 1}}, {48000, 3, 1}},
    };
    for (const auto &[settings, quality] : cases)
        EXPECT_TRUE(QMSoundQuality(settings) == quality) << settings["bits"].toInt();
}

TEST(QMSoundQuality, DescribesItsSamples) {
    const platform::StreamDescription format = QMSoundQuality(44100, 3, 2).format();
    EXPECT_EQ(format.flags, 12U);
    EXPECT_EQ(format.bytesPerFrame, 6U);
    EXPECT_TRUE(QMSoundQuality(format) == QMSoundQuality(44100, 3, 2));
    const platform::StreamDescription native = QMSoundQuality(44100, 3, 2).nativeFormat();
    EXPECT_EQ(native.flags, 9U | 0x20U);
    EXPECT_EQ(native.bytesPerFrame, 4U);
    EXPECT_EQ(native.bufferCount(), 2);
}

TEST(QMSoundSelection, NeverEndsBeforeItStarts) {
    QMSoundSelection selection(10, 5);
    EXPECT_EQ(selection, QMSoundSelection(5, 10));
    selection.setEnd(2);
    EXPECT_EQ(selection, QMSoundSelection(5, 5));
    selection.setStart(8);
    EXPECT_EQ(selection, QMSoundSelection(8, 8));
    selection.setLength(-3);
    EXPECT_EQ(selection.length(), 0);
    EXPECT_EQ(QMSoundSelection(10, 20).extendedBy(-7), QMSoundSelection(15, 15));
}

TEST(QMSoundSelection, CountsTheChannelsThatASoundHas) {
    const QMSoundSelection selection(0, 1, 0b101);
    EXPECT_EQ(selection.numberSelected(2), 1);
    EXPECT_EQ(selection.numberSelected(3), 2);
    EXPECT_EQ(selection.numberSelected(0), 0);
    EXPECT_EQ(QMSoundSelection().numberSelected(99), 16);
    EXPECT_FALSE(selection.channelSelected(16));
}

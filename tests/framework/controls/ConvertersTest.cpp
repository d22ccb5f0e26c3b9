#include "framework/controls/Converters.h"

#include "platform/desktop/Binder.h"
#include "tests/support/Hands.h"

#include <QLabel>
#include <QLineEdit>

using platform::Binder;
using platform::DictionarySettings;

namespace {

struct ConvertersTest : testing::Test {
    ConvertersTest() {
        addConverters([this] { return track; });
    }

    template <class Widget> Widget *add(const char *key, const char *converter) {
        auto *widget = new Widget(&form);
        widget->setProperty("settingsKey", key);
        widget->setProperty("converter", converter);
        return widget;
    }

    QMTimeBase track;
    QWidget form;
    DictionarySettings settings;
};

TEST_F(ConvertersTest, ShowAndTakePositionsAtTheRateOfTheCurrentTrack) {
    auto *start = add<QLineEdit>("start", "QMSelectionTransformer");
    auto *total = add<QLabel>("total", "QMPositionTransformer");
    const qint64 position = 36000 * 192000LL + 7;
    settings.setValue("start", position);
    settings.setValue("total", QVariantMap{{"pos", 120000}, {"rate", 8000.0}, {"bpm", 120.0}});
    track.rate = 192000;
    Binder binder(&form, &settings);
    EXPECT_EQ(start->text(), "600'00''000");
    EXPECT_EQ(total->text(), "00'15''000");

    type(start, "600'00''000");
    EXPECT_TRUE(binder.commit());
    EXPECT_EQ(settings.value("start"), position) << "what is typed again is no change";
    type(start, "0'1''5");
    EXPECT_TRUE(binder.commit());
    EXPECT_EQ(settings.value("start"), 192960);
    EXPECT_EQ(start->text(), "00'01''005");
    type(start, "soon");
    EXPECT_FALSE(binder.commit());
    EXPECT_EQ(settings.value("start"), 192960);
}

TEST_F(ConvertersTest, TakeSampleRatesWithAndWithoutTheirUnit) {
    auto *rate = add<QLineEdit>("rate", "QMSamplerateTransformer");
    settings.setValue("rate", 44100);
    Binder binder(&form, &settings);
    EXPECT_EQ(rate->text(), "44100");
    settings.setValue("rate", 200000.0F);
    EXPECT_EQ(rate->text(), "200000");
    for (const char *text : {"48000", " 48000Hz ", "48000 hz"}) {
        type(rate, text);
        EXPECT_TRUE(binder.commit());
        EXPECT_EQ(settings.value("rate"), 48000) << text;
        settings.setValue("rate", 44100);
    }
    for (const char *text : {"44.1 kHz", "44100.5", "Hz", "", "100", "4410000"}) {
        type(rate, text);
        EXPECT_FALSE(binder.commit()) << text;
    }
    EXPECT_EQ(rateFromText("100"), 100) << "as some instruments have";
    EXPECT_FALSE(rateFromText("0").isValid());
}

} // namespace

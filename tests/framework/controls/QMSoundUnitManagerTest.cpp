#include "framework/controls/QMSoundUnitManager.h"

#include "platform/system/UserDefaults.h"

#include <QLocale>
#include <cmath>
#include <gtest/gtest.h>

using platform::UserDefaults;

namespace {

enum Unit { Frames, Seconds, Beats };

struct QMSoundUnitManagerTest : testing::Test {
    ~QMSoundUnitManagerTest() override {
        for (const char *key : {"QMDisplayFormat", "QMDisplayUnit", "QMDefaultRythm"})
            UserDefaults::standard().setValue(key, {});
    }

    static void show(const QString &format, int unit = Seconds) {
        UserDefaults::standard().setValue("QMDisplayFormat", format);
        UserDefaults::standard().setValue("QMDisplayUnit", unit);
    }
    static QString text(int64_t frames, double rate = 44100, double tempo = 120) {
        return QMSoundUnitManager::stringForLength(frames, rate, tempo);
    }
    static std::optional<int64_t> frames(const QString &text, double rate = 44100, double tempo = 120) {
        return QMSoundUnitManager::lengthForString(text, rate, tempo);
    }
};

TEST_F(QMSoundUnitManagerTest, ShowsAndReadsTheFieldsOfTheFormat) {
    EXPECT_EQ(text(3682350), "01'23''500");
    EXPECT_EQ(text(0), "00'00''000");
    EXPECT_EQ(frames("1'0''0"), 60 * 44100);

    const struct {
        const char *format;
        int unit;
        const char *text;
    } cases[] = {
        {"|3600:2|:|60:2|:|1:2|.|1/1000:3|", Seconds, "00:01:23.500"},
        {"|1/1000:3| ms of |1:1| s", Seconds, "500 ms of 83 s"},
        {"|1:1|.|1/10:1|", Seconds, "83.5"},
        {"|4:3|:|1:1|.|1/100:2|", Beats, "041:3.00"},
        {"|1|%", Frames, "3682350%"},
    };
    for (const auto &[format, unit, expected] : cases) {
        show(format, unit);
        EXPECT_EQ(text(3682350), expected);
        EXPECT_EQ(frames(expected), 3682350) << format;
        EXPECT_EQ(text(-3682350), QString("-") + expected);
        EXPECT_EQ(frames(QString("-") + expected), -3682350) << format;
    }
}

TEST_F(QMSoundUnitManagerTest, GivesBackTheSameFrameOrAtLeastTheSameText) {
    const auto forPositions = [](const auto &check) {
        for (const double rate : {8000.0, 11025.0, 44100.0, 47952.048, 48000.0, 192000.0})
            for (int64_t frame = 0; frame < 200; ++frame)
                check(int64_t(rate * 36000) + frame, rate);
    };
    show("|3600:2|:|60:2|:|1:2|.|1/1000000:6|");
    forPositions([](int64_t position, double rate) {
        ASSERT_EQ(frames(text(position, rate), rate), position) << rate;
    });
    show("|60:2|'|1:2|''|1/10000:4|");
    forPositions([](int64_t position, double rate) {
        const QString shown = text(position, rate);
        ASSERT_EQ(text(*frames(shown, rate), rate), shown) << rate;
    });
}

TEST_F(QMSoundUnitManagerTest, ReadsWhatPeopleType) {
    struct Case {
        const char *text;
        std::optional<double> seconds;
    };
    const std::vector<Case> cases = {
        {" 2 ", 2},
        {"20", 20},
        {"2.5", 2.5},
        {".5", 0.5},
        {"-2.5", -2.5},
        {"90 s", 90},
        {"90sec", 90},
        {"250 ms", 0.25},
        {"1.5 min", 90},
        {"2:3", 123},
        {"2:30", 150},
        {"2:", 120},
        {"1:02", 62},
        {"1:02.5", 62.5},
        {"1:02:03.5", 3723.5},
        {"0:1.0625", 1.0625},
        {"0:75.005", 75.005},
        {"2'30", 150},
        {"2'30''", 150},
        {"2 min 30", 150},
        {"1h 2m 3s", 3723},
        {"8 beats", 4},
        {"4800 frames", 0.1},
        {"", {}},
        {"soon", {}},
        {"2,5", 2.5},
        {"2 30", {}},
        {"30 s 2 min", {}},
        {"3 apples", {}},
        {"1:2:3:4", {}},
        {"1:2.5 min", {}},
        {"--1", {}},
        {"1:-2", {}},
        {"1234567890123456789", {}},
    };
    const auto expectAll = [&](const std::vector<Case> &cases) {
        for (const char *format : {"|60:2|'|1:2|''|1/1000:3|", "|60:2|:|1:2|.|1/1000:3| s",
                                   "|3600:2|:|60:2|:|1:2|.|1/1000000:6|"}) {
            show(format);
            for (const auto &[text, seconds] : cases) {
                const auto expected = seconds ? std::optional(std::llround(*seconds * 48000)) : std::nullopt;
                EXPECT_EQ(frames(text, 48000), expected) << text << " in " << format;
            }
        }
    };
    expectAll(cases);

    const QLocale before;
    QLocale::setDefault(QLocale(QLocale::German));
    const std::vector<Case> german = {{"2,5", 2.5},    {"2.5", 2.5},     {"1:02,5", 62.5},
                                      {"1,5 min", 90}, {"0,25 s", 0.25}, {"1,2,3", {}}};
    expectAll(german);
    EXPECT_TRUE(QMSoundUnitManager::typingHelp().contains("2,5"));
    QLocale::setDefault(before);
}

TEST_F(QMSoundUnitManagerTest, ReadsALoneNumberInTheUnitThatIsShown) {
    const struct {
        const char *format;
        int unit;
        const char *text;
        int64_t frames;
    } cases[] = {
        {"|4:3|:|1:1|.|1/100:2|", Beats, "3", 72'000},
        {"|4:3|:|1:1|.|1/100:2|", Beats, "0.5", 12'000},
        {"|4:3|:|1:1|.|1/100:2|", Beats, "2:1", 216'000},
        {"|4:3|:|1:1|.|1/100:2|", Beats, "3 s", 144'000},
        {"|1|", Frames, "480", 480},
        {"|1|", Frames, "1:30", 4'320'000},
        {"|1/1000|", Seconds, "480", 23'040},
    };
    for (const auto &[format, unit, text, expected] : cases) {
        show(format, unit);
        EXPECT_EQ(frames(text, 48000), expected) << text << " in " << format;
    }
}

TEST_F(QMSoundUnitManagerTest, RefusesFormatsThatMakeNoSense) {
    for (const char *format : {"", "seconds", "|1:1", "|1:1||1:1|", "|1/0|", "|0|", "|-1|", "|1:%n|", "|a|",
                               "|1|'|99999999999999999999|", "|32||16||8||4||2||1|"}) {
        show(format);
        EXPECT_EQ(text(44100), "invalid") << format;
        EXPECT_EQ(frames("1"), std::nullopt) << format;
        EXPECT_EQ(QMSoundUnitManager::scaleSpacings(123, 44100, 120).spacing, 123) << format;
    }
    show("|1:99|");
    EXPECT_EQ(text(44100), "000000000000000001");
    EXPECT_EQ(text(44100, 0), "invalid");
}

TEST_F(QMSoundUnitManagerTest, CountsBeatsAtTheDefaultTempoWhereThereIsNone) {
    show("|1:1|", Beats);
    for (const double none : {0.0, 9.9}) {
        UserDefaults::standard().setValue("QMDefaultRythm", 90.0);
        EXPECT_EQ(text(120 * 44100, 44100, none), "180");
        EXPECT_EQ(frames("180", 44100, none), 120 * 44100);
        UserDefaults::standard().setValue("QMDefaultRythm", 0.0);
        EXPECT_EQ(text(120 * 44100, 44100, none), "20");
        EXPECT_EQ(frames("20", 44100, none), 120 * 44100);
    }
}

TEST_F(QMSoundUnitManagerTest, PutsTicksAtRoundTimes) {
    const struct {
        double wanted, spacing; // in seconds
        int subdivisions;
    } cases[] = {
        {0.0001, 0.001, 80}, {0.0009, 0.001, 5}, {0.0011, 0.001, 5}, {0.007, 0.008, 8},
        {0.3, 0.25, 5},      {1.1, 1, 5},        {7, 6, 6},          {25, 30, 5},
        {61, 60, 5},         {130, 120, 2},      {800, 600, 5},
    };
    for (const auto &[wanted, spacing, subdivisions] : cases) {
        for (const double rate : {48000.0, 100.0}) {
            const auto ticks = QMSoundUnitManager::scaleSpacings(wanted * rate, rate, 120);
            EXPECT_NEAR(ticks.spacing / rate, spacing, 1e-9) << wanted;
            EXPECT_EQ(ticks.subdivisions, subdivisions) << wanted;
        }
    }
    for (const auto &[format, beats] : {std::pair("|4:3|:|1:1|.|1/100:2|", 4), {"|3:3|:|1:1|", 3}}) {
        show(format, Beats);
        const auto bar = QMSoundUnitManager::scaleSpacings(110'000, 44100, 120);
        EXPECT_EQ(bar.spacing, beats * 22050);
        EXPECT_EQ(bar.subdivisions, beats);
    }
}

TEST_F(QMSoundUnitManagerTest, LabelsTicksWithoutUnitsThatTheyDontNeed) {
    const struct {
        const char *format;
        double seconds, spacing;
        const char *label;
    } cases[] = {
        {"|60:2|'|1:2|''|1/1000:3|", 300, 60, "5'"},
        {"|60:2|'|1:2|''|1/1000:3|", 600, 300, "10'"},
        {"|60:2|'|1:2|''|1/1000:3|", 90, 30, "1'30''"},
        {"|60:2|'|1:2|''|1/1000:3|", 0.5, 0.25, "0'00''500"},
        {"|3600:2|:|60:2|:|1:2|.|1/1000:3|", 300, 300, "0:05:00"},
        {"|3600:2|:|60:2|:|1:2|.|1/1000:3|", 36'000.5, 0.5, "10:00:00.500"},
        {"|60:2|:|1:2|:|1/75:2|", 300, 60, "5:00:00"},
        {"|1:1| s", 30, 10, "30 s"},
        {"|1:2| s |60:2| min", 90, 60, "30 s 01 min"},
    };
    for (const auto &[format, seconds, spacing, label] : cases) {
        show(format);
        EXPECT_EQ(QMSoundUnitManager::labelForTick(seconds * 44100, spacing * 44100, 44100, 0), label)
            << format;
    }
}

} // namespace

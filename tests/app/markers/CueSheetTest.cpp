#include "app/markers/CueSheet.h"

#include "tests/support/Judge.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <random>

using testing::ElementsAre;
using Markers = QMMarkerList::Markers;

static const CueSheet sheet = {"Live", "concert.wav", "WAVE", "Anna"};

TEST(CueSheet, NamesTheMarkersForOtherPrograms) {
    const Markers markers = {{"One", 100, 1}, {"Two \"quoted\"\nlines", 2646000, 99}, {"End", 44100 * 6000}};
    EXPECT_EQ(sheet.text(markers, 44100), R"(TITLE "Live"
FILE "concert.wav" WAVE
PERFORMER "Anna"
  TRACK 01 AUDIO
    TITLE "One"
    INDEX 01 00:00:00
    REM OFFSET 2.267574
    REM COLOR red
  TRACK 02 AUDIO
    TITLE "Two "quoted" lines"
    INDEX 01 01:00:00
    REM COLOR black
  TRACK 03 AUDIO
    TITLE "End"
    INDEX 01 100:00:00
    REM COLOR black
)");
    const Markers plain = {{"One", 0}, {"Two", 44100 * 83 + 588 * 7}, {"Three", 44100 * 95}};
    const QByteArray read = sheet.text(plain, 44100);
    EXPECT_EQ(outputOf("cueprint", {"-i", "cue", "-d", "%T: ", "-t", "%n %t, "}, read),
              "Live: 1 One, 2 Two, 3 Three, ");
    EXPECT_EQ(outputOf("cuebreakpoints", {"-i", "cue"}, read), "1:23.07\n1:35.00\n");
}

TEST(CueSheet, BringsMarkersBackToTheVeryFrame) {
    std::mt19937_64 random(1);
    for (const double rate : {8000.0, 11025.0, 12000.0, 16000.0, 22050.0, 24000.0, 32000.0, 44100.0, 47952.5,
                              48000.0, 88200.0, 96000.0, 192000.0}) {
        std::uniform_int_distribution<int64_t> position(0, int64_t(rate * 48 * 3600));
        Markers markers;
        for (int i = 0; i < 1000; i++)
            markers.push_back({"M" + QString::number(i), i < 500 ? i : position(random), i % 6});
        EXPECT_TRUE(CueSheet::markersIn(sheet.text(markers, rate), rate) == markers) << rate;
    }
}

TEST(CueSheet, TakesWhatItUnderstands) {
    struct Case {
        const char *lines;
        Markers markers;
    };
    const int64_t most = int64_t(1) << 53;
    for (const Case &each : std::vector<Case>{
             {"", {}},
             {"TITLE \"Disc\"\nINDEX 01 00:01:00", {}},
             {"track 1\r\n\t title \"\"A \"b\"  c\"\" \rindex 01 00:02:15\nREM offset 1000",
              {{"A \"b\"  c", 3200}}},
             {"TRACK\nINDEX 00 00:09:00\nINDEX 01 00:09\nREM COLOR RED\nREM\nTITLE\nINDEX", {{"", 0}}},
             {"TRACK\nREM COLOR cyan\nREM OFFSET 500\nINDEX 01 00:01:00x\nTRACK", {{"", 1000, 4}, {"", 0}}},
             {"TRACK\nINDEX 01 99999999999999999999:00:00\nREM OFFSET 1e30", {{"", most}}},
             {"TRACK\nINDEX 01 -9:00:00\nREM OFFSET nan", {{"", 0}}},
         })
        EXPECT_TRUE(CueSheet::markersIn(each.lines, 1000) == each.markers) << each.lines;
}

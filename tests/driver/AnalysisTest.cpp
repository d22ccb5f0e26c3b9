#include "tests/driver/Driver.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::StartsWith;

/// Tests what a script can find out about a sound: its statistics, a tone in its spectrum, and its sonogram.
TEST(DriverAnalysis, ReadsWhatTheWindowsShow) {
    const QTemporaryDir folder;
    const QString wave = folder.filePath("tone.wav"), sonogram = folder.filePath("tone.velsono");
    ASSERT_EQ(std::system(("sox -n -r 44100 -b 16 -c 1 " + wave + " synth 1 sine 1003.7 gain -6").toUtf8()),
              0);
    Driver driver;
    const auto answer = [&](const QString &line) { return driver.answer(line).toStdString(); };
    EXPECT_EQ(answer("open " + wave), "ok");
    EXPECT_THAT(answer("do waveformStats:"), HasSubstr("Peak amplitude\\t-6.0 dB\\n"));

    EXPECT_EQ(answer("do spectrum: {\"location\": 0, \"window\": 4}"), "ok");
    EXPECT_EQ(answer("document 2"), "ok");
    EXPECT_EQ(answer("print title"), "ok \"Spectrum for 'tone.wav'\"");
    EXPECT_EQ(answer("print peak 1000"), "ok \"1003.7 Hz / -6.0 dB\"");
    EXPECT_THAT(answer("do saveDocument:"), StartsWith("error"));
    EXPECT_EQ(answer("print length"), "error The document is no sound");
    EXPECT_EQ(answer("close"), "ok");

    EXPECT_EQ(answer("document 1"), "ok");
    EXPECT_EQ(answer("do sonogram:"), "ok");
    EXPECT_EQ(answer("document 2"), "ok");
    EXPECT_EQ(answer("save " + sonogram), "ok");
    EXPECT_EQ(answer("open " + sonogram), "ok");
    EXPECT_EQ(answer("print title"), "ok \"tone.velsono\"");
    for (int document = 0; document < 3; ++document)
        answer("close");
}

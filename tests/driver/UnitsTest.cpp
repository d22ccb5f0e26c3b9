#include "app/batch/QMBatchProcessor.h"
#include "app/units/QMAudioUnitsAction.h"
#include "app/units/QMAudioUnitsHolder.h"
#include "platform/system/Files.h"
#include "tests/driver/Driver.h"
#include "tests/support/TestUnits.h"

#include <QProcess>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

struct DriverUnits : testing::Test {
    std::string answer(const QString &line) { return driver.answer(line).toStdString(); }

    /// Returns the highest sample in a file, as measured by sox.
    static double peakOf(const QString &path) {
        QProcess sox;
        sox.start("sox", {path, "-n", "stats"});
        sox.waitForFinished();
        const QString stats = sox.readAllStandardError();
        return stats.section("Max level", 1).section('\n', 0, 0).simplified().section(' ', 0, 0).toDouble();
    }

    void SetUp() override {
        ASSERT_EQ(
            std::system(("sox -n -r 44100 -b 16 -c 1 " + wave + " synth 1 square 441 gain -6.0206").toUtf8()),
            0);
        ASSERT_EQ(answer("open " + wave), "ok");
        answer("clear-actions");
        peak = peakOf(wave);
    }
    void TearDown() override { answer("close"); }

    const QTemporaryDir folder;
    const QString wave = folder.filePath("tone.wav");
    Driver driver;
    double peak = 0;
};

} // namespace

TEST_F(DriverUnits, AppliesUnitsAndRepeatsThem) {
    EXPECT_THAT(answer("units"), HasSubstr(" urn:test:level\n"));
    EXPECT_EQ(answer("do applyAU: {\"unit\": \"urn:test:level\", \"level\": 0.8}"), "ok");
    EXPECT_EQ(answer("repeat-action 1"), "ok");
    EXPECT_EQ(answer("save " + folder.filePath("twice.wav")), "ok");
    EXPECT_NEAR(peakOf(folder.filePath("twice.wav")), peak * 0.64, 0.0001);
}

TEST_F(DriverUnits, AnswersTheQuestionThatASaveWaitsFor) {
    EXPECT_EQ(answer("do amplify: {\"level\": 4}"), "ok");
    EXPECT_EQ(answer("save " + folder.filePath("loud.wav")), "ok");
    EXPECT_NEAR(peakOf(folder.filePath("loud.wav")), 1, 0.001);
}

TEST_F(DriverUnits, AppliesARackAndRepeatsIt) {
    EXPECT_EQ(
        answer(
            "do rack: {\"effects\": [\"urn:test:level\", {\"unit\": \"urn:test:level\", \"level\": 1.2}]}"),
        "ok");
    EXPECT_EQ(answer("repeat-action 1"), "ok");
    EXPECT_EQ(answer("save " + folder.filePath("twice.wav")), "ok");
    EXPECT_NEAR(peakOf(folder.filePath("twice.wav")), peak * 0.36, 0.0001);
}

/// The message contains the name of the unit and what happened, and the sound stays unchanged.
TEST_F(DriverUnits, ChangesNothingWithAUnitThatFails) {
    for (const auto &[unit, name] : {std::pair("rubbish", "Test Rubbish"), {"stillborn", "Test Stillborn"}}) {
        answer(QString("do applyAU: {\"unit\": \"urn:test:%1\"}").arg(unit));
        EXPECT_THAT(answer("print alert"), HasSubstr(name));
    }
    EXPECT_EQ(answer("print edited"), "ok false");
    EXPECT_EQ(answer("actions"), "ok []");
}

TEST_F(DriverUnits, KeepsTheRackOfATrackInTheDocument) {
    const QString saved = folder.filePath("rack.velm"), mix = folder.filePath("mix.wav");
    EXPECT_EQ(answer("rack 1 urn:test:level urn:test:late urn:test:level"), "ok");
    EXPECT_EQ(answer("save " + saved), "ok");
    EXPECT_EQ(answer("close"), "ok");
    EXPECT_EQ(answer("open " + saved), "ok");
    EXPECT_EQ(answer("do flattenTrack:"), "ok");
    EXPECT_EQ(answer("save " + mix), "ok");
    EXPECT_NEAR(peakOf(mix), peak / 4, 0.0001);
}

TEST_F(DriverUnits, ABatchFailsWhereAUnitDoes) {
    const auto batchWith = [&](const QString &unit) {
        QMBatchProcessor processor;
        processor.actions = {std::make_shared<QMAudioUnitsAction>(
            QMAudioUnitsAction::settingsFor(*QMAudioUnitsHolder::holderForUri("urn:test:" + unit)))};
        const QString path = folder.filePath(unit + ".velbatch");
        EXPECT_TRUE(platform::writeFile(path, processor.archive().value()));
        return answer("batch " + path + ' ' + wave);
    };
    EXPECT_THAT(batchWith("exit"), AllOf(StartsWith("error"), HasSubstr("Test Exit has crashed")));
    EXPECT_NEAR(peakOf(wave), peak, 0.0001);
    EXPECT_THAT(batchWith("level"), EndsWith("ok"));
    EXPECT_NEAR(peakOf(wave), peak / 2, 0.0001);
}

#include "app/equalizers/DenoisingActions.h"
#include "app/equalizers/QMDenoisingCommands.h"
#include "framework/controls/QMCurveView.h"
#include "framework/effects/QMActionController.h"
#include "framework/effects/QMEffectController.h"
#include "framework/playback/QMPlayer.h"
#include "framework/services/QMUndoManager.h"
#include "platform/events/Threads.h"
#include "tests/app/window/OpenedWindow.h"
#include "tests/framework/dsp/Noise.h"
#include "tests/support/Playing.h"
#include "tests/support/SmartEdits.h"

#include <QDoubleSpinBox>
#include <QSlider>

void loadWindow();
void loadEqualizers();
void loadDenoising();

namespace {

/// Tests with a document window that has two seconds of noise.
class FilterCommandsTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        QMLearnedNoiseAction::learned.reset(); // as after the start of the editor
        loadWindow();
        loadEqualizers();
        loadDenoising();
    }
    void SetUp() override {
        setSmartEdits(0);
        document = QMSoundDocument::documentFromTracks({trackOf(dataOf(before))});
        window = openedWindow(*document);
    }
    void TearDown() override {
        document->close();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    static void wait() {
        do
            QCoreApplication::processEvents();
        while (platform::waitForBackground());
    }
    void repeat(const QMRecordedAction &action) const {
        QMActionController::sharedInstance().perform(action);
        wait();
    }
    bool perform(const QString &command) const {
        const bool performed = window->perform(command);
        wait();
        return performed;
    }
    bool isEnabled(const QString &command) const {
        platform::CommandItem item{.command = command};
        return platform::commandState(item, window) == platform::CommandState::Enabled;
    }
    std::vector<float> samples() const {
        std::vector<float> samples(before.size());
        document->currentTrack()->sound()->data().read(samples.data(), 0, int64_t(samples.size()));
        return samples;
    }

    const std::vector<float> before = noise(88'200);
    FakeDevices devices;
    std::shared_ptr<QMSoundDocument> document;
    QMSoundWindowController *window = nullptr;
};

} // namespace

/// Users keep favourites for years, so they must go on working.
TEST_F(FilterCommandsTest, DoWhatRecordedArgumentsSay) {
    const QString equalizers = "object:QMEqualizerPlug", denoising = "object:QMDenoisingPlug";
    const QVariantMap three{{"bands", 3}, {"index", 0}, {"preamp", -20.0}};
    repeat({"", equalizers, "applyEqualizer:", {three}});
    EXPECT_NEAR(samples()[25'000], before[25'000] / 10, 1e-5);
    document->undoManager()->undo();
    for (const QMRecordedAction &wrong :
         {QMRecordedAction{"", equalizers, "applyEqualizer:", {QVariantMap{{"bands", 77}}}},
          QMRecordedAction{"", equalizers, "applyFilterWithName:tag:", {"RIAA", 1'000'000}},
          QMRecordedAction{"", denoising, "suppressMultibandNoise:withBands:", {three, -5}}}) {
        repeat(wrong);
        EXPECT_EQ(samples(), before) << wrong.selector.toStdString();
        if (auto *alert = dialogInFront())
            alert->close();
    }
    repeat({"", equalizers, "applyFilterWithName:tag:", {"RIAA", 0}});
    EXPECT_NE(samples(), before);
    repeat({"", equalizers, "applyFilterWithName:tag:", {"RIAA", 1}});
    const std::vector<float> both = samples();
    for (size_t i = 20'000; i < 60'000; i++)
        ASSERT_NEAR(both[i], before[i], 1e-3);
    const QMRecordedAction last = QMActionController::sharedInstance().actions().last();
    EXPECT_EQ(last.name, "RIAA Recording");
    EXPECT_EQ(last.arguments, QVariantList({"RIAA Recording", 1}));
}

TEST_F(FilterCommandsTest, SuppressTheNoiseThatWasSampled) {
    EXPECT_FALSE(isEnabled("suppressNoise:"));
    ASSERT_TRUE(perform("sampleNoise:"));
    EXPECT_EQ(samples(), before);
    EXPECT_FALSE(document->undoManager()->canUndo());
    ASSERT_TRUE(perform("suppressNoise:"));
    for (const float sample : samples())
        ASSERT_LT(std::abs(sample), 0.2);
    EXPECT_EQ(document->undoManager()->undoName(), "Suppress Noise");
}

TEST_F(FilterCommandsTest, FollowThePointsOfTheCurve) {
    ASSERT_TRUE(window->perform("equalizer3:"));
    auto *dialog = dynamic_cast<QMEffectController *>(dialogInFront());
    ASSERT_TRUE(dialog);
    auto *curve = dialog->findChild<QMCurveView *>();
    const auto drag = [&](int band, double from, double to) {
        const auto place = [&](double decibels) {
            return QPoint(int(curve->width() * (band + 0.5) / 3),
                          int(curve->height() * (24 - decibels) / 48));
        };
        QTest::mousePress(curve, Qt::LeftButton, {}, place(from));
        QTest::mouseMove(curve, place(to));
        QTest::mouseRelease(curve, Qt::LeftButton, {}, place(to));
    };
    drag(1, 0, 12);
    drag(2, 0, -6);
    drag(0, 10, 20); // there is no handle at 10 dB
    EXPECT_NEAR(dialog->settings()["band1"].toDouble(), 12, 0.5);
    EXPECT_NEAR(dialog->settings()["band2"].toDouble(), -6, 0.5);
    EXPECT_EQ(dialog->settings()["band0"], 0.0);
    EXPECT_NEAR(dialog->findChild<QDoubleSpinBox *>("band1")->value(), 12, 0.5);
    dialog->cancel();
}

TEST_F(FilterCommandsTest, LearnNoiseFromThePreview) {
    ASSERT_TRUE(window->perform("multibandDenoise:"));
    auto *dialog = dynamic_cast<QMEffectController *>(dialogInFront());
    ASSERT_TRUE(dialog);
    auto *button = dialog->findChild<QAbstractButton *>("learnButton");
    devices.runWhile([&] { click(button); });
    EXPECT_TRUE(button->isChecked());
    for (int i = 0; i < 60 && button->isChecked(); i++) {
        devices.run(0.1);
        QTest::qWait(1);
    }
    EXPECT_FALSE(button->isChecked()) << "the sound has ended";
    EXPECT_NEAR(dialog->settings()["preamp"].toDouble(), -5, 3) << "white noise of -4.8 dB";
    EXPECT_NEAR(dialog->settings()["band2"].toDouble(), 0, 3);
    const QVariantMap learned = dialog->settings();
    dialog->cancel();
    ASSERT_TRUE(window->perform("multibandDenoise:"));
    dialog = dynamic_cast<QMEffectController *>(dialogInFront());
    EXPECT_EQ(dialog->settings(), learned) << "for the range that is selected now";
    dialog->ok();
    wait();
    for (const float sample : samples())
        ASSERT_LT(std::abs(sample), 0.2);
}

TEST_F(FilterCommandsTest, SayInPercentHowStronglyNoiseIsTakenOut) {
    QMDenoisingSettings settings;
    platform::perform({.command = "settings:"}, &settings);
    QWidget *dialog = QApplication::activeModalWidget();
    ASSERT_TRUE(dialog);
    auto *strength = dialog->findChild<QSlider *>("sensitivity");
    strength->setValue(40);
    EXPECT_EQ(strength->accessibleDescription(), "40 %");
    QTest::keyClick(dialog, Qt::Key_Escape);
}

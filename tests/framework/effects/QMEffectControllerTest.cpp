#include "framework/effects/QMEffectController.h"

#include "framework/editor/QMVelmoraController.h"
#include "framework/effects/QMAmplifyEffect.h"
#include "framework/effects/QMLevelController.h"
#include "framework/playback/QMPlayer.h"
#include "platform/base/PropertyList.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/FakeDevices.h"
#include "tests/support/Hands.h"
#include "tests/support/Samples.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QListWidget>
#include <QPushButton>
#include <QTimer>
#include <gmock/gmock.h>

using platform::samePropertyList;
using platform::UserDefaults;
using testing::ElementsAre;

namespace {

const QVariantMap defaults = {
    {"level", 0.5}, {"unit", 0}, {"delay", 100.0}, {"further", false}, {"duration", 0.4}};

QVariantMap withDelay(double delay) {
    QVariantMap settings = defaults;
    settings["delay"] = delay;
    return settings;
}

QVariantMap preset(const QString &name, double delay) {
    return {{"name", name}, {"value", withDelay(delay)}};
}

class Player : public QMPlayer, public std::enable_shared_from_this<Player> {
public:
    bool start() override { return _playing = true; }
    void stop() override {
        _playing = false;
        platform::Notifications::post(QMPlayer::Stopped, shared_from_this());
    }
    bool isPlaying() const override { return _playing; }
    bool canBypass() const override { return true; }
    bool bypass() const override { return _bypass; }
    void setBypass(bool on) override { _bypass = on; }

private:
    bool _playing = false;
    bool _bypass = false;
};

/// The dialog of an effect, built like those of the editor.
class Echo : public QMLevelController {
public:
    Echo() : QMLevelController("EchoWindow", "QMEchoSettings2", defaults) {}
    void updateSettings() override { delays.push_back(settings()["delay"].toDouble()); }
    std::shared_ptr<QMEffectSource> preview() override { return effect; }
    std::vector<double> delays;
    std::shared_ptr<QMEffectSource> effect;
};

struct QMEffectControllerTest : testing::Test {
    QMEffectControllerTest() {
        EXPECT_TRUE(UserDefaults::standard().clear());
        UserDefaults::standard().registerDefaults({{"QMEchoSettings2", QVariantList()}});
        window.resize(600, 400);
        window.show();
    }

    Echo *open() {
        auto *dialog = new Echo;
        dialog->runModalWithParent(&window, [this, dialog](int answer) {
            if (answer == QMGenericModalController::OK)
                applied.push_back(dialog->settings());
        });
        EXPECT_TRUE(QTest::qWaitForWindowActive(dialog));
        return dialog;
    }

    static QPushButton *presetButton(QWidget *dialog) {
        for (auto *button : dialog->findChildren<QPushButton *>())
            if (button->menu())
                return button;
        return nullptr;
    }

    static void choosePreset(QWidget *dialog, const QString &entry) {
        QTimer::singleShot(0, [=] { choose(entry); });
        click(presetButton(dialog));
        QCoreApplication::processEvents();
    }

    static void typeDelay(QWidget *dialog, const QString &delay) {
        type(dialog->findChild<QWidget *>("delay"), delay);
    }

    /// Returns the stored settings, read from their file.
    static QVariantMap file() {
        EXPECT_TRUE(UserDefaults::standard().synchronize());
        const auto bytes =
            platform::readFile(platform::settingsFolder() + "/com.Quillmarsh.VelmoraPro3.plist");
        return platform::readPropertyList(bytes.value_or("")).value_or(QVariant()).toMap();
    }

    static testing::AssertionResult holds(const QVariant &value, const QVariant &expected) {
        if (samePropertyList(value, expected))
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << QDebug::toString(value).toStdString();
    }

    QWidget window;
    std::vector<QVariantMap> applied;
};

TEST_F(QMEffectControllerTest, AppliesWhatWasTypedAndBringsItBackTheNextTime) {
    Echo *dialog = open();
    EXPECT_EQ(dialog->settings(), defaults);
    typeDelay(dialog, "250");
    click(dialog, "OK");
    EXPECT_THAT(applied, ElementsAre(withDelay(250)));
    EXPECT_TRUE(holds(file(), QVariantMap{{"QMEchoSettings2-Current", withDelay(250)}}));
    EXPECT_EQ(open()->settings(), withDelay(250));
}

TEST_F(QMEffectControllerTest, TheTabKeyGoesThroughItAsOneReadsIt) {
    Echo *dialog = open();
    dialog->setPlayer(std::make_shared<Player>());
    presetButton(dialog)->setFocus();
    QStringList order;
    do {
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        const QWidget *focus = QApplication::focusWidget();
        const auto *button = qobject_cast<const QAbstractButton *>(focus);
        order += focus->objectName().isEmpty() && button ? button->text().remove('&') : focus->objectName();
    } while (QApplication::focusWidget() != presetButton(dialog) && order.size() < 20);
    EXPECT_THAT(order, ElementsAre("level", "unit", "delay", "further", "Preview", "Bypass", "OK", "Cancel",
                                   "Not a Preset"));
}

TEST_F(QMEffectControllerTest, CancelChangesNothing) {
    Echo *dialog = open();
    typeDelay(dialog, "250");
    click(dialog, "Cancel");
    EXPECT_TRUE(applied.empty());
    EXPECT_TRUE(file().isEmpty());
    EXPECT_EQ(open()->settings(), defaults);
}

TEST_F(QMEffectControllerTest, KeepsPresetsAndAppliesThem) {
    Echo *dialog = open();
    EXPECT_EQ(presetButton(dialog)->text(), "Not a Preset");
    typeDelay(dialog, "40");
    choosePreset(dialog, "Save Preset...");
    type("Room & Hall", Qt::Key_Return);
    EXPECT_EQ(presetButton(dialog)->text(), "Room && Hall");
    choosePreset(dialog, "Save Preset...");
    type("", Qt::Key_Backspace);
    click(QApplication::activePopupWidget(), "Save");
    EXPECT_TRUE(holds(file()["QMEchoSettings2"], QVariantList{preset("Room & Hall", 40)}))
        << "also though the dialog is still open, and without one that has no name";

    typeDelay(dialog, "900");
    choosePreset(dialog, "Save Preset...");
    type("Canyon", Qt::Key_Return);
    choosePreset(dialog, "Room & Hall");
    EXPECT_EQ(dialog->settings(), withDelay(40));
    EXPECT_EQ(dialog->findChild<QDoubleSpinBox *>("delay")->value(), 40);
    EXPECT_EQ(dialog->delays.back(), 40) << "the preview follows";
    click(dialog, "Cancel");

    UserDefaults::standard().setValue("QMEchoSettings2-Current", withDelay(900));
    EXPECT_EQ(presetButton(open())->text(), "Canyon");
}

TEST_F(QMEffectControllerTest, AsksBeforeChangesToAPresetAreLost) {
    const struct {
        const char *answer;
        double delay, first;
    } cases[] = {{"Cancel", 77, 40}, {"No", 900, 40}, {"Yes", 900, 77}};
    for (const auto &[answer, delay, first] : cases) {
        SCOPED_TRACE(answer);
        UserDefaults::standard().setValue("QMEchoSettings2",
                                          QVariantList{preset("Room", 40), preset("Canyon", 900)});
        Echo *dialog = open();
        choosePreset(dialog, "Canyon");
        choosePreset(dialog, "Room");
        EXPECT_EQ(dialogInFront(), dialog) << "nothing has been changed";
        for (const auto &[delay, name] : {std::pair("40", "Room"), {"78", "Not a Preset"}, {"40", "Room"}}) {
            type(dialog->findChild<QWidget *>("delay"), delay, Qt::Key_Tab);
            EXPECT_EQ(presetButton(dialog)->text(), name);
        }
        typeDelay(dialog, "77");
        choosePreset(dialog, "Canyon");
        ASSERT_NE(dialogInFront(), dialog);
        click(dialogInFront(), answer);
        EXPECT_TRUE(comesTrue([&] { return dialog->settings()["delay"] == delay; }));
        EXPECT_TRUE(
            holds(file()["QMEchoSettings2"], QVariantList{preset("Room", first), preset("Canyon", 900)}));
        click(dialog, "Cancel");
    }
}

TEST_F(QMEffectControllerTest, KeepsTheChangesToAPresetThatIsChosenAgain) {
    UserDefaults::standard().setValue("QMEchoSettings2", QVariantList{preset("Room", 40)});
    Echo *dialog = open();
    for (const double delay : {77, 99}) {
        typeDelay(dialog, QString::number(delay));
        choosePreset(dialog, "Room");
        click(dialogInFront(), "Yes");
        EXPECT_TRUE(comesTrue([&] { return dialogInFront() == dialog; }));
        EXPECT_EQ(dialog->settings(), withDelay(delay));
        EXPECT_TRUE(holds(file()["QMEchoSettings2"], QVariantList{preset("Room", delay)}));
    }
}

TEST_F(QMEffectControllerTest, ReturnIsForOKAlsoAfterAPresetWasChosen) {
    UserDefaults::standard().setValue("QMEchoSettings2", QVariantList{preset("Room", 40)});
    Echo *dialog = open();
    choosePreset(dialog, "Room");
    QTest::keyClick(dialog->focusWidget(), Qt::Key_Return);
    EXPECT_THAT(applied, ElementsAre(withDelay(40)));
}

TEST_F(QMEffectControllerTest, KnowsAPresetAgainWhenTheSameIsEntered) {
    QVariantMap quieter = preset("6 dB Quieter", 40);
    quieter["value"] =
        QVariantMap{{"level", 0.5011872}, {"unit", 0}, {"delay", 40}, {"further", false}, {"duration", 0.4}};
    UserDefaults::standard().setValue("QMEchoSettings2", QVariantList{quieter, preset("Canyon", 900)});
    Echo *dialog = open();
    choosePreset(dialog, "Canyon");
    choosePreset(dialog, "6 dB Quieter");
    for (const char *level : {"-3", "-6"}) {
        type(dialog->findChild<QWidget *>("level"), level);
        typeDelay(dialog, "40");
    }
    choosePreset(dialog, "Canyon");
    EXPECT_EQ(dialogInFront(), dialog) << "asks to save what nobody has changed";
}

TEST_F(QMEffectControllerTest, EditsPresetsOnlyWithOK) {
    const QVariantList presets = {preset("Room", 40), preset("Canyon", 900), preset("Hall", 200)};
    UserDefaults::standard().setValue("QMEchoSettings2", presets);
    Echo *dialog = open();
    EXPECT_EQ(presetButton(dialog)->text(), "Room");
    typeDelay(dialog, "55");
    for (const char *end : {"Cancel", "OK"}) {
        choosePreset(dialog, "Edit Presets...");
        QWidget *editor = dialogInFront();
        ASSERT_NE(editor, dialog);
        auto *list = editor->findChild<QListWidget *>();
        click(editor, "Rename");
        type("Chamber");
        click(editor, "Duplicate");
        type("Chapel", Qt::Key_Return);
        QTest::keyClick(list, Qt::Key_Up, Qt::AltModifier);
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualItemRect(list->item(1)).center());
        QTest::keyClick(list, Qt::Key_Delete);
        click(editor, end);
        if (QString(end) == "Cancel")
            EXPECT_TRUE(holds(file()["QMEchoSettings2"], presets)) << "nor do the settings get into a preset";
    }
    EXPECT_TRUE(holds(file()["QMEchoSettings2"],
                      QVariantList{preset("Chamber", 40), preset("Chapel", 40), preset("Hall", 200)}));
    EXPECT_EQ(presetButton(dialog)->text(), "Not a Preset") << "55 is none";
    EXPECT_EQ(dialog->settings(), withDelay(55));
}

TEST_F(QMEffectControllerTest, RevertsToThePresetsThatItCameWith) {
    UserDefaults::standard().registerDefaults({{"QMEchoSettings2", QVariantList{preset("Kammer", 30)}}});
    Echo *dialog = open();
    EXPECT_EQ(dialog->settings(), withDelay(30)) << "the first preset";
    choosePreset(dialog, "Save Preset...");
    type("Mine", Qt::Key_Return);
    const QVariantList both = {preset("Kammer", 30), preset("Mine", 30)};
    for (const char *answer : {"No", "Yes"}) {
        EXPECT_TRUE(holds(UserDefaults::standard().value("QMEchoSettings2"), both));
        choosePreset(dialog, "Revert to Defaults...");
        click(dialogInFront(), answer);
        EXPECT_TRUE(comesTrue([&] { return dialogInFront() == dialog; }));
    }
    EXPECT_TRUE(comesTrue([] {
        return samePropertyList(UserDefaults::standard().value("QMEchoSettings2"),
                                QVariantList{preset("Kammer", 30)});
    }));
}

TEST_F(QMEffectControllerTest, APreviewStopsTheDocumentAndEndsWithTheDialog) {
    struct Editor : QMEditor {
        std::shared_ptr<QMTrack> frontTrack() const override { return nullptr; }
        std::shared_ptr<QMPlayer> frontPlayer() const override { return player; }
        QAction *createMenuItem(uint32_t, const QString &, const QString &,
                                platform::CommandTarget *) override {
            return nullptr;
        }
        std::shared_ptr<QMPlayer> player = std::make_shared<Player>();
    } editor;
    QMVelmoraController::sharedInstance().setEditor(&editor);
    editor.player->start();
    Echo *dialog = open();
    QMVelmoraController::sharedInstance().setEditor(nullptr);

    const auto player = std::make_shared<Player>();
    dialog->setPlayer(player);
    QCoreApplication::processEvents();
    click(dialog, "Preview");
    EXPECT_FALSE(editor.player->isPlaying());
    EXPECT_TRUE(player->isPlaying());
    click(dialog, "Stop");
    EXPECT_FALSE(player->isPlaying());

    click(dialog, "Preview");
    player->stop(); // the sound has ended by itself
    click(dialog, "Preview");
    EXPECT_TRUE(player->isPlaying());
    dialog->close();
    EXPECT_FALSE(player->isPlaying());
}

TEST_F(QMEffectControllerTest, PreviewsAnEffectOnWhatIsSelected) {
    FakeDevices devices;
    const auto track = trackOf(dataOf(std::vector(48'000, 0.5F), 1, 48000));
    track->sound()->setSelection({10'000, 34'000});
    Echo dialog;
    dialog.effect = std::make_shared<QMAmplifyEffect>(0.5);
    dialog.setTrack(track);
    dialog.play();
    // Counts only full samples. Lower ones belong to fades, as after each pause of a busy machine.
    const auto heard = [&] {
        return std::ranges::count_if(devices.played("speaker", 1), [](float sample) { return sample > 0; });
    };
    EXPECT_TRUE(comesTrue([&] {
        devices.run(0.02);
        return heard() > 20'000;
    }));
    devices.runWhile([&] { dialog.setTrack(nullptr); });
    EXPECT_LE(heard(), 24'000);
    EXPECT_EQ(std::ranges::max(devices.played("speaker", 1)), 0.25F);
}

TEST_F(QMEffectControllerTest, ABypassedPreviewAsksBeforeItApplies) {
    const auto player = std::make_shared<Player>();
    const auto openBypassed = [&] {
        Echo *dialog = open();
        dialog->setPlayer(player);
        QCoreApplication::processEvents();
        click(dialog, "Bypass");
        EXPECT_TRUE(player->bypass());
        click(dialog, "OK");
        return QPointer(dialog);
    };
    QPointer<Echo> dialog = openBypassed();
    click(dialogInFront(), "Don't apply");
    EXPECT_TRUE(comesTrue([&] { return dialogInFront() == dialog; }));
    EXPECT_TRUE(player->bypass());

    click(dialog, "OK");
    click(dialogInFront(), "Cancel");
    EXPECT_TRUE(comesTrue([&] { return !dialog; }));
    EXPECT_TRUE(applied.empty());

    player->setBypass(false);
    dialog = openBypassed();
    click(dialogInFront(), "Apply anyway");
    EXPECT_TRUE(comesTrue([&] { return !dialog; }));
    EXPECT_EQ(applied.size(), 1);
    EXPECT_FALSE(player->bypass());
}

TEST_F(QMEffectControllerTest, ShowsALevelInDecibelsOrPercent) {
    Echo *dialog = open();
    auto *level = dialog->findChild<QDoubleSpinBox *>("level");
    auto *unit = dialog->findChild<QComboBox *>("unit");
    EXPECT_EQ(level->text(), "-6.0");
    type(level, "-12");
    unit->setFocus();
    EXPECT_NEAR(dialog->settings()["level"].toDouble(), 0.251189, 1e-6);
    QTest::keyClick(unit, Qt::Key_Down);
    EXPECT_EQ(level->text(), "25.1");
    EXPECT_NEAR(dialog->settings()["level"].toDouble(), 0.251189, 1e-6) << "the gain stays";
    EXPECT_EQ(level->maximum(), 100) << "as many percent as decibels";
    type(level, "50");
    click(dialog, "OK");
    EXPECT_EQ(applied.at(0)["level"], 0.5);
    EXPECT_FALSE(applied.at(0).contains("floatValue"));
}

TEST_F(QMEffectControllerTest, OffersItsButtonsInTheStripOnceTheUserWantsOne) {
    Echo *dialog = open();
    dialog->setPlayer(std::make_shared<Player>());
    const int height = dialog->height();
    UserDefaults::standard().setValue("QMShowStrip", true);
    auto *strip = dialog->findChild<QPushButton *>()->window()->findChildren<QPushButton *>().last();
    ASSERT_GT(strip->mapTo(dialog, QPoint()).y(), height - 10);
    EXPECT_EQ(strip->text(), "OK");
    typeDelay(dialog, "");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Backspace);
    click(strip);
    EXPECT_TRUE(applied.empty()) << "no number";
    type("250");
    click(strip);
    EXPECT_THAT(applied, ElementsAre(withDelay(250)));
}

} // namespace

#include "app/preferences/QMPreferenceController.h"
#include "app/shell/MainMenu.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/base/SettingsColor.h"
#include "framework/editor/QMVelmoraController.h"
#include "framework/inputs/QMDeviceDescription.h"
#include "platform/base/PropertyList.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/FakeDevices.h"
#include "tests/support/Hands.h"

#include <QColorDialog>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>
#include <QPushButton>
#include <QTableView>
#include <QTreeWidget>
#include <gmock/gmock.h>

void loadPreferences();
void loadWindow();

using platform::UserDefaults;
using testing::ElementsAre;

namespace {

class PreferenceWindow : public testing::Test {
protected:
    static void SetUpTestSuite() {
        loadWindow();
        loadPreferences();
    }
    ~PreferenceWindow() override {
        if (window)
            window->close();
    }

    /// Opens the preferences with the menu's command, on a pane if one is given.
    void open(const QString &pane = {}) {
        EXPECT_EQ(platform::perform({.command = "showWindow:"}), platform::CommandState::Enabled);
        for (QWidget *other : QApplication::topLevelWidgets())
            if (auto *found = dynamic_cast<VLPreferenceWindowController *>(other);
                found && found->isVisible())
                window = found;
        activate(*window);
        if (!pane.isEmpty())
            click(window, pane);
    }
    template <class Widget> Widget *find(const char *name) const { return window->findChild<Widget *>(name); }

    void choosePreset(const QString &name) const {
        find<QPushButton>("presets")->menu()->popup({});
        choose(name);
    }

    QPointer<VLPreferenceWindowController> window;
};

QVariant stored(const QString &key) { return UserDefaults::standard().value(key); }

} // namespace

TEST_F(PreferenceWindow, ComeBackOnTheSamePane) {
    open();
    EXPECT_THAT(window->panes(),
                ElementsAre("QMAGeneralPrefsPanel", "QMBSoundPrefsPanel", "QMColorPrefsPanel",
                            "QMTempFilesPrefPane", "QMUnitsPrefsPanel", "QMZAdvancedPrefsPanel"));
    EXPECT_EQ(window->windowTitle(), "Preferences – General");
    click(window, "Units");
    QTest::keyClick(window, Qt::Key_Escape);
    EXPECT_TRUE(comesTrue([&] { return !window; }));
    open();
    EXPECT_EQ(window->windowTitle(), "Preferences – Units");
}

TEST_F(PreferenceWindow, CloseWithTheKeysOfTheMenu) {
    QMainWindow document;
    QMVelmoraApplication::sharedInstance().mainMenu().showIn(document.menuBar());
    document.show();
    open();
    QTest::keyClick(window, Qt::Key_W, Qt::ControlModifier);
    EXPECT_TRUE(comesTrue([&] { return !window; }));
}

/// The window has no OK button, so a typed value counts as soon as the user leaves the field in any way.
TEST_F(PreferenceWindow, TakeWhatIsBeingTyped) {
    open("General");
    auto *rate = find<QComboBox>("QMDefaultRate");
    type(rate, "5", Qt::Key_Tab);
    EXPECT_EQ(stored("QMDefaultRate"), 44100);
    type(rate, "96000 Hz");
    QTest::keyClick(window, Qt::Key_Escape);
    EXPECT_EQ(stored("QMDefaultRate"), 96000);
    open("General");
    type(find<QAbstractSpinBox>("undo"), "7");
    click(window, "Units");
    EXPECT_EQ(stored("QMUndoDepth"), 7);
}

/// The example says that a format is invalid, and no setting changes.
TEST_F(PreferenceWindow, ChangeHowTimesAreShown) {
    open("Units");
    const auto example = [&] { return find<QLabel>("example")->text(); };
    EXPECT_EQ(example(), "02'03''456");
    type(find<QLineEdit>("format"), "|x:2|");
    EXPECT_EQ(example(), "invalid");
    type("|60:1| min |1:2| s", Qt::Key_Tab);
    EXPECT_EQ(example(), "2 min 03 s");
    EXPECT_EQ(stored("QMDisplayFormat"), "|60:1| min |1:2| s");
    type(find<QLineEdit>("format"), "none", Qt::Key_Tab);
    EXPECT_EQ(stored("QMDisplayFormat"), "|60:1| min |1:2| s");

    QTest::keyClick(find<QComboBox>("unit"), Qt::Key_Up);
    EXPECT_EQ(stored("QMDisplayUnit"), 0);

    EXPECT_EQ(find<QPushButton>("presets")->text(), "Not a Preset");
    choosePreset("Minutes and Seconds");
    // The dialog asks whether to save the changes to the preset.
    click(dialogInFront(), "No");
    EXPECT_EQ(example(), "02'03''456");
    type(find<QLineEdit>("format"), "none", Qt::Key_Tab);
    choosePreset("Minutes and Seconds");
    EXPECT_EQ(example(), "02'03''456");
    click(window, "General");
    EXPECT_EQ(stored("QMSoundTimeFormat-Current").toMap()["unit"], 1);
}

TEST_F(PreferenceWindow, ChooseDevices) {
    FakeDevices devices;
    devices.plugIn(
        {.id = "headset", .name = "Headset", .outputs = {"FL", "FR"}, .inputs = {"MONO"}, .rate = 48000});
    open("Sound");
    const auto chooseHeadset = [&](const char *list) {
        auto *table = find<QWidget>(list)->findChild<QTableView *>();
        while (table->currentIndex().siblingAtColumn(0).data() != "Headset" && !testing::Test::HasFailure())
            QTest::keyClick(table, Qt::Key_Down);
    };
    chooseHeadset("output");
    EXPECT_TRUE(stored("QMOutputDevice").toMap()["UID"].toString().contains("headset"));
    EXPECT_EQ(defaultDevice(QMChannelMap::Output).text("device"), "Headset");
    EXPECT_EQ(defaultDevice(QMChannelMap::Input).text("id"), "defaultInput");
    chooseHeadset("input");
    EXPECT_EQ(defaultDevice(QMChannelMap::Input).text("device"), "Headset");
}

/// With "Dark" chosen, the buttons show and change the colours for dark desktops.
TEST_F(PreferenceWindow, ChangeColorsOfBothAppearances) {
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    open("Colors");
    const QVariant light = stored("QMSelectionColor");
    click(window, "Dark");
    click(find<QPushButton>("QMSelectionColor"));
    auto *dialog = qobject_cast<QColorDialog *>(dialogInFront());
    ASSERT_TRUE(dialog);
    EXPECT_EQ(dialog->currentColor().rgba(), colorFromMap(stored("QMSelectionColor-Dark")).rgba());
    dialog->setCurrentColor(QColor(10, 20, 30, 40));
    dialog->accept();
    EXPECT_EQ(colorFromMap(stored("QMSelectionColor-Dark")), QColor(10, 20, 30, 40));
    EXPECT_EQ(stored("QMSelectionColor"), light);

    choosePreset("High Contrast");
    click(dialogInFront(), "No");
    EXPECT_EQ(colorFromMap(stored("QMBackgroundColor")), QColor(Qt::white));
    EXPECT_EQ(colorFromMap(stored("QMBackgroundColor-Dark")), QColor(Qt::black));
}

/// A volume that is missing now stays chosen, since its disk may be plugged in again.
TEST_F(PreferenceWindow, ChooseTheVolumeOfTemporaryFiles) {
    open("Temp Files");
    auto *volumes = find<QTreeWidget>("volumes");
    const QString home = find<QLabel>("inUse")->text();
    QTest::keyClick(volumes, Qt::Key_Down);
    EXPECT_EQ(stored("QMTempFilesVolumeUUID"), "largest");
    EXPECT_TRUE(comesTrue([&] { return find<QLabel>("inUse")->text().size() > QString("In use: ").size(); }));

    UserDefaults::standard().setValue("QMTempFilesVolumeUUID", "1234-ABCD");
    EXPECT_TRUE(comesTrue([&] { return volumes->currentIndex().row() == 0; }));
    EXPECT_EQ(find<QLabel>("inUse")->text(), home);
    EXPECT_EQ(stored("QMTempFilesVolumeUUID"), "1234-ABCD");
    const QPoint first = volumes->visualItemRect(volumes->topLevelItem(0)).center();
    QTest::mouseClick(volumes->viewport(), Qt::LeftButton, {}, first);
    EXPECT_EQ(stored("QMTempFilesVolumeUUID"), "default");
}

TEST_F(PreferenceWindow, ChangeAdvancedSettingsWithinTheirLimits) {
    open("Advanced");
    auto *table = find<QTreeView>("settings");
    const auto place = [&](int row, int column) {
        return table->visualRect(table->model()->index(row, column)).center();
    };
    QTest::mouseClick(table->viewport(), Qt::LeftButton, {}, place(0, 0));
    const auto edit = [&](const char *text, Qt::Key end) {
        QTest::keyClick(table, Qt::Key_F2);
        type(text, end);
        return stored("QMHighQuality");
    };
    EXPECT_TRUE(platform::samePropertyList(edit("3", Qt::Key_Return), 3LL)) << "a whole number, as before";
    EXPECT_EQ(edit("9", Qt::Key_Return), 5) << "the best";
    EXPECT_EQ(edit("1", Qt::Key_Escape), 5);
    EXPECT_TRUE(window->isVisible());
    EXPECT_FALSE(dialogInFront());

    int row = 0;
    while (table->model()->index(row, 0).data() != "Draw average levels")
        ++row;
    const QRect cell = table->visualRect(table->model()->index(row, 1));
    QTest::mouseClick(table->viewport(), Qt::LeftButton, {}, QPoint(cell.left() + 10, cell.center().y()));
    EXPECT_EQ(stored("QMAverageDisplay"), true);

    QTest::mouseClick(table->viewport(), Qt::LeftButton, {}, place(row, 0));
    QTest::mouseDClick(table->viewport(), Qt::LeftButton, {}, place(row, 0));
    EXPECT_TRUE(comesTrue(dialogInFront));
    click(dialogInFront(), "OK");
}

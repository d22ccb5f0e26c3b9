#include "app/programs/ProgramChooser.h"
#include "app/programs/QMSystemRecorderSourceFactory.h"
#include "tests/support/FakeDevices.h"

#include <QComboBox>
#include <gmock/gmock.h>

using namespace testing;
using platform::AudioProgram;

namespace {

QStringList entriesOf(const QComboBox &list) {
    QStringList entries;
    for (int i = 0; i < list.count(); i++)
        entries.append((i == list.currentIndex() ? "*" : "") + list.itemText(i));
    return entries;
}

TEST(ProgramChooser, FollowsProgramsAndKeepsTheChosenOne) {
    FakeDevices devices;
    const auto factory = std::make_shared<QMSystemRecorderSourceFactory>();
    const std::unique_ptr<QWidget> view(factory->makeSettingsView()), other(factory->makeSettingsView());
    auto &list = *view->findChild<QComboBox *>();
    EXPECT_EQ(entriesOf(list), QStringList({"*All Programs", "", "Programs appear here when they play."}));

    const AudioProgram player{"player", "Player", {}}, browser{"browser", "Browser", {}};
    devices.setPrograms({player, browser});
    EXPECT_EQ(entriesOf(list), QStringList({"*All Programs", "", "Browser", "Player"}));
    Q_EMIT list.activated(3);
    EXPECT_EQ(entriesOf(list), QStringList({"All Programs", "", "Browser", "*Player"}));
    EXPECT_EQ(other->findChild<QComboBox *>()->currentText(), "Player");

    devices.setPrograms({browser});
    EXPECT_EQ(entriesOf(list), QStringList({"All Programs", "", "Browser", "*Player"}));
    const auto restarted = std::make_shared<QMSystemRecorderSourceFactory>();
    EXPECT_EQ(restarted->settings(), (QVariantMap{{"bundleID", "player"}, {"name", "Player"}}));

    Q_EMIT list.activated(0);
    EXPECT_EQ(entriesOf(list), QStringList({"*All Programs", "", "Browser"}));
    EXPECT_EQ(factory->settings()["bundleID"], "");
}

} // namespace

#include "app/units/UnitMenu.h"

#include "platform/audio/units/InstalledUnits.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "tests/support/Hands.h"
#include "tests/support/TestUnits.h"

#include <QCborValue>
#include <QMenu>
#include <gtest/gtest.h>

/// The menu first shows the units that were installed when the editor ran last.
TEST(UnitMenu, FollowsTheInstalledUnits) {
    QVariantList old;
    for (const char *maker : {"One", "Other"}) // each has a submenu
        old += QVariantMap{{"uri", maker}, {"name", maker}, {"maker", maker}, {"inputs", 1}, {"outputs", 1}};
    ASSERT_TRUE(platform::writeFile(*platform::temporaryFolder() + "/EffectUnits",
                                    QCborValue::fromVariant(QVariantMap{{"units", old}}).toCbor()));
    QMenu menu;
    showUnits(&menu, [](QMenu &inner, const QString &title, const auto &) { inner.addAction(title); });
    Q_EMIT menu.aboutToShow();
    EXPECT_EQ(menu.actions().size(), 2);
    EXPECT_TRUE(comesTrue([&] { return menu.actions().constFirst()->text().remove('&') == "Test Crash"; }));
}

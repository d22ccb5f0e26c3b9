#include "app/actions/OldFavourites.h"

#include "platform/base/PropertyList.h"
#include "platform/system/UserDefaults.h"

#include <gtest/gtest.h>

using platform::UserDefaults;

static QVariant favourite(const QString &name, int number) {
    return QVariantMap{{"name", name}, {"invocation", number}};
}

TEST(OldFavourites, AreAddedOnce) {
    UserDefaults earlier("test.earlier"), defaults("test.import");
    ASSERT_TRUE(earlier.clear() && defaults.clear());
    defaults.setValue("QMFavoriteActions", QVariantList{favourite("Echo", 1)});
    earlier.setValue("QMFavoriteActions", QVariantList{favourite("Echo", 2), favourite("Reverse", 3)});
    importOldFavourites(defaults, earlier);
    const QVariantList both = {favourite("Echo", 1), favourite("Reverse", 3)};
    EXPECT_TRUE(platform::samePropertyList(defaults.value("QMFavoriteActions"), both));

    earlier.setValue("QMFavoriteActions", QVariantList{favourite("Late", 4)});
    importOldFavourites(defaults, earlier);
    EXPECT_TRUE(platform::samePropertyList(defaults.value("QMFavoriteActions"), both));
}

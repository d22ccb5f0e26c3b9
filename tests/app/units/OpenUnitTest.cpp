#include "app/units/OpenUnit.h"

#include "app/units/QMAUWrapper.h"
#include "framework/sources/QMEffectChain.h"
#include "framework/sources/QMEffectUnitManager.h"
#include "tests/framework/sources/ListSource.h"
#include "tests/framework/sources/Pulling.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/TestUnits.h"

#include <QElapsedTimer>
#include <gmock/gmock.h>

using testing::Each;

static std::shared_ptr<QMAUWrapper> unit(const QString &name) {
    const auto holder = QMAudioUnitsHolder::holderForUri("urn:test:" + name);
    return holder ? std::make_shared<QMAUWrapper>(*holder) : nullptr;
}

/// Returns the output of a unit for a steady sound of 0.25.
static std::vector<float> heardThrough(const std::shared_ptr<QMEffectUnit> &unit) {
    QMEffectChain chain({unit});
    chain.setSource(std::make_shared<ListSource>(std::vector<float>(20'000, 0.25F)));
    chain.start();
    return pullSamples(chain);
}

TEST(OpenUnit, ShowsParametersAndMeters) {
    const auto wrapper = unit("level");
    OpenUnit open(wrapper);
    ASSERT_TRUE(comesTrue([&] { return open.isOpen(); }));
    ASSERT_EQ(open.parameters().size(), 2U);
    EXPECT_EQ(open.parameters()[0].name, "Level");
    EXPECT_EQ(open.parameters()[0].highest, 4);
    EXPECT_EQ(open.parameters()[1].kind, platform::UnitParameter::Kind::Output);
    EXPECT_EQ(open.value(0), 0.5);

    int changed = -1;
    QObject::connect(&open, &OpenUnit::valueChanged, &open, [&](int parameter) { changed = parameter; });
    open.setSettings(
        {{"params", QVariantMap{{"uri", "urn:test:level"}, {"values", QVariantMap{{"level", 3}}}}}});
    EXPECT_TRUE(comesTrue([&] { return changed == 0; }));
    EXPECT_EQ(open.value(0), 3);
    open.setValue(0, 2);
    EXPECT_THAT(heardThrough(wrapper), Each(0.5F));
    EXPECT_TRUE(comesTrue([&] { return open.value(1) == 0.5; })) << "it hears what is played";
}

TEST(OpenUnit, KeepsWhatAUnitHasBesideItsParameters) {
    const auto wrapper = unit("keeper");
    {
        OpenUnit open(wrapper);
        ASSERT_TRUE(comesTrue([&] { return open.isOpen(); }));
        open.setValue(0, 3);
        open.setValue(1, 1);
    }
    {
        OpenUnit open(wrapper);
        ASSERT_TRUE(comesTrue([&] { return open.isOpen(); }));
        open.setValue(0, 0.001);
    }
    EXPECT_THAT(heardThrough(wrapper), Each(0.75F));

    QMAUWrapper::addMaker();
    const auto archive = platform::writeArchive(platform::archivedValue(wrapper));
    ASSERT_TRUE(archive);
    const auto read = platform::readArchive(*archive, QMEffectUnitManager::sharedInstance().decoders());
    ASSERT_TRUE(read);
    const auto again = platform::archivedObject<QMEffectUnit>(*read);
    EXPECT_EQ(again->settings(), wrapper->settings());
    EXPECT_THAT(heardThrough(again), Each(0.75F));
}

TEST(OpenUnit, HasAnotherChainMadeForAnotherLatency) {
    const auto wrapper = unit("late");
    OpenUnit open(wrapper);
    ASSERT_TRUE(comesTrue([&] { return open.isOpen(); }));
    QMEffectChain chain({wrapper});
    EXPECT_TRUE(chain.follow({wrapper}));
    open.setValue(0, 400);
    EXPECT_TRUE(comesTrue([&] { return !chain.follow({wrapper}); }));
}

TEST(OpenUnit, TellsWhenTheUnitHasEnded) {
    const auto wrapper = unit("exit");
    OpenUnit open(wrapper);
    bool failed = false;
    QObject::connect(&open, &OpenUnit::failed, &open, [&] { failed = true; });
    EXPECT_TRUE(comesTrue([&] { return failed; }));
    EXPECT_EQ(wrapper->settings()["params"].toMap()["values"].toMap()["after"], 10.0);
}

/// Changes of settings don't wait for the unit either.
TEST(OpenUnit, IsNotHeldUpByAUnitThatHangs) {
    const auto wrapper = unit("hang");
    OpenUnit open(wrapper);
    ASSERT_TRUE(comesTrue([&] { return open.isOpen(); }));
    bool failed = false;
    QObject::connect(&open, &OpenUnit::failed, &open, [&] { failed = true; });
    QElapsedTimer time;
    time.start();
    for (int i = 0; i < 2000; i++)
        open.setValue(0, i);
    EXPECT_TRUE(comesTrue([&] { return failed; }));
    EXPECT_LT(time.elapsed(), 8000);
    EXPECT_EQ(wrapper->settings()["params"].toMap()["values"].toMap()["after"], 1999.0);
}

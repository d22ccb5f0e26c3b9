#include "framework/editor/QMVelmoraController.h"
#include "framework/effects/QMActionController.h"
#include "framework/model/QMSound.h"
#include "tests/driver/Driver.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

static void select(int64_t end) {
    QMVelmoraController::sharedInstance().frontSound()->setSelection({0, end});
    QMActionController::sharedInstance().record({"Select", "class:Test", "select:", {qint64(end)}});
}

TEST(DriverActions, CanBeKeptAndRepeated) {
    QMActionController::sharedInstance().registerKind(
        {"class:Test", "select:", {QMetaType::fromType<qint64>()}, [](const QVariantList &arguments) {
             select(arguments[0].toLongLong());
         }});
    Driver driver;
    const auto answer = [&](const QString &line) { return driver.answer(line).toStdString(); };
    answer("clear-actions");
    answer("new 44100 16 1");
    select(5);
    select(7);
    answer("keep-action 1");
    EXPECT_EQ(answer("repeat-action 1"), "ok");
    EXPECT_EQ(answer("print selection"), "ok [0,5]");
    EXPECT_THAT(answer("actions"), HasSubstr(R"("name":"Select - 1")"));

    answer("clear-actions");
    EXPECT_EQ(answer("actions"), "ok []");
    EXPECT_EQ(answer("do lastAction: 999"), "error lastAction: is disabled");
    answer("select 1 1");
    EXPECT_EQ(answer("repeat-action 1 favourites"), "ok");
    EXPECT_EQ(answer("print selection"), "ok [0,5]");
    answer("select 1 1");
    EXPECT_EQ(answer("do lastAction: 999"), "ok");
    EXPECT_EQ(answer("print selection"), "ok [0,5]");
    EXPECT_EQ(answer("repeat-action 2"), "error There is no such action");
    answer("close");
}

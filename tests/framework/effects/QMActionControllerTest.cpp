#include "framework/effects/QMActionController.h"

#include "framework/effects/ApplyToTrack.h"
#include "framework/effects/QMAmplifyEffect.h"
#include "framework/services/QMTaskController.h"
#include "platform/base/PropertyList.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Samples.h"

#include <gmock/gmock.h>

using platform::UserDefaults;
using testing::ElementsAre;

namespace {

struct QMActionControllerTest : testing::Test {
    QMActionControllerTest() {
        controller.registerKind({"class:Test",
                                 "amplify:by:",
                                 {typeOf<QVariantMap>(), typeOf<float>()},
                                 [this](const QVariantList &arguments) { amplify(arguments); }});
        controller.registerKind(
            {"class:Test", "note:", {typeOf<int>()}, [this](const QVariantList &arguments) {
                 notes += arguments[0].toInt();
             }});
    }
    ~QMActionControllerTest() override {
        controller.clear();
        for (const char *selector : {"amplify:by:", "note:"})
            controller.registerKind({"class:Test", selector, {}, {}, [] { return false; }});
        UserDefaults::standard().setValue("QMFavoriteActions", {});
    }

    template <class T> static QMetaType typeOf() { return QMetaType::fromType<T>(); }

    void amplify(const QVariantList &arguments) {
        QVariantMap settings = arguments[0].toMap();
        settings["level"] = settings["level"].toDouble() * arguments[1].toFloat();
        const auto effect = std::make_shared<QMAmplifyEffect>(settings);
        ASSERT_TRUE(applyToTrack(*effect, *track, {0, 1000}, *QMTaskController::taskWithName("")));
        controller.record({"Amplify", "class:Test", "amplify:by:", arguments});
    }

    QStringList names() const {
        QStringList names;
        for (const QMRecordedAction &action : controller.actions())
            names += action.name;
        return names;
    }
    static QMRecordedAction note(int number, const QString &name = "Note") {
        return {name, "class:Test", "note:", {number}};
    }

    QMActionController &controller = QMActionController::sharedInstance();
    std::shared_ptr<QMTrack> track = trackOf(steady(10'000, 1000));
    QList<int> notes;
};

TEST_F(QMActionControllerTest, GivesTheSameSoundFromTheStoredForm) {
    const QVariantMap settings = {{"level", 0.7F}, {"fading", true}, {"duration", 0.01}, {"type", 1}};
    amplify({settings, 0.3F});
    const std::vector<int16_t> once = samplesOf(*track);
    controller.setFavourites(controller.actions());
    controller.clear();
    ASSERT_TRUE(UserDefaults::standard().synchronize());

    track = trackOf(steady(10'000, 1000));
    controller.perform(controller.favourites().value(0));
    EXPECT_EQ(samplesOf(*track), once);
    controller.perform(controller.actions().value(0));
    EXPECT_EQ(names(), QStringList("Amplify")) << "the same as before, whichever form it came from";
    EXPECT_NE(samplesOf(*track), once);
}

TEST_F(QMActionControllerTest, RemembersTheLastFiveWhichDiffer) {
    for (int number = 1; number <= 6; ++number)
        controller.record(note(number, number < 4 ? "Note" : "Tone"));
    EXPECT_EQ(names(), QStringList({"Note - 1", "Note - 2", "Tone", "Tone - 1", "Tone - 2"}));
    controller.record(note(4, "Tone"));
    EXPECT_EQ(names(), QStringList({"Note - 1", "Note - 2", "Tone - 1", "Tone - 2", "Tone"}));
    EXPECT_EQ(controller.lastName(), "Tone");
    controller.perform(controller.actions().last());
    EXPECT_THAT(notes, ElementsAre(4));
}

/// Returns an action as the settings and the clipboard store it. Any program can write there.
QVariantMap stored(const QString &target, const QString &selector, const QVariantList &arguments) {
    return {
        {"name", "Stored"},
        {"invocation", QVariantMap{{"target", target}, {"selector", selector}, {"arguments", arguments}}}};
}

template <class Number> QVariantMap memoryOf(Number number) {
    return {{"type", "data"}, {"value", QByteArray(reinterpret_cast<const char *>(&number), sizeof number)}};
}

TEST_F(QMActionControllerTest, ReadsTheNumbersOfOldFavourites) {
    for (const QVariantMap &number :
         {memoryOf(int8_t(-7)), memoryOf(int16_t(-7)), memoryOf(-7), memoryOf(-7LL)})
        controller.perform(QMRecordedAction::fromStored(stored("class:Test", "note:", {number})));
    EXPECT_THAT(notes, ElementsAre(-7, -7, -7, -7));

    const QVariantMap settings = {{"type", "object"}, {"value", QVariantMap{{"level", 1.0}}}};
    for (const QVariantMap &half : {memoryOf(0.5F), memoryOf(0.5)})
        controller.perform(
            QMRecordedAction::fromStored(stored("class:Test", "amplify:by:", {settings, half})));
    EXPECT_EQ(samplesOf(*track)[500], 2500);
}

TEST_F(QMActionControllerTest, DoesNothingThatNobodyRegistered) {
    const QVariantMap one = {{"type", "data"}, {"value", 1}}, none = {{"type", "null"}};
    const auto object = [](const QVariant &value) {
        return QVariantMap{{"type", "object"}, {"value", value}};
    };
    const QVariant cases[] = {{},
                              "note:",
                              stored("class:Test", "erase:", {one}),
                              stored("object:Test", "note:", {one}),
                              stored("class:Test", "note:", {}),
                              stored("class:Test", "note:", {one, one}),
                              stored("class:Test", "note:", {none}),
                              stored("class:Test", "note:", {object("1")}),
                              stored("class:Test", "note:", {object(1.5)}),
                              stored("class:Test", "note:", {object(1e300)}),
                              stored("class:Test", "note:", {object(QByteArray(33, 1))}),
                              stored("class:Test", "amplify:by:", {object("loud"), one})};
    for (const QVariant &entry : cases) {
        const QMRecordedAction action = QMRecordedAction::fromStored(entry);
        EXPECT_FALSE(controller.canPerform(action));
        controller.perform(action);
    }
    EXPECT_THAT(notes, ElementsAre());
    EXPECT_EQ(samplesOf(*track)[500], 10'000);
}

/// A favourite may belong to an effect of another release.
TEST_F(QMActionControllerTest, KeepsFavouritesThatItDoesNotKnow) {
    const QVariantMap unknown = stored("class:Future", "do:", {});
    UserDefaults::standard().setValue("QMFavoriteActions", QVariantList{unknown, note(1).stored()});
    ASSERT_EQ(controller.favourites().size(), 1);
    controller.setFavourites({note(3, "Three"), note(2)});
    EXPECT_EQ(controller.favourites().value(0).name, "Three");
    EXPECT_TRUE(
        platform::samePropertyList(UserDefaults::standard().value("QMFavoriteActions"),
                                   QVariantList{note(3, "Three").stored(), note(2).stored(), unknown}));
}

} // namespace

#include "framework/effects/QMBatchActionManager.h"

#include "framework/effects/QMEffectController.h"
#include "framework/effects/QMStandardBatchAction.h"
#include "platform/base/PropertyList.h"
#include "tests/support/Hands.h"

#include <QDoubleSpinBox>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class Reverse : public QMBatchAction {
public:
    Reverse() : QMBatchAction("QMReverseAction", "Reverse") {}
    platform::Result<QMBatchSound> perform(QMBatchSound sound, QMProcessing &) const override {
        return sound;
    }
};

class Echo : public QMStandardBatchAction {
public:
    Echo() : QMStandardBatchAction("QMEchoAction", "Echo", QVariantMap{{"delay", 100.0}}) {}
    QString nameWithSettings(const QVariant &settings) const override {
        return QString("Echo of %1 ms").arg(settings.toMap()["delay"].toDouble());
    }
    QMEffectController *makeController() const override {
        return new QMEffectController("EchoWindow", "QMEchoSettings2", {{"delay", 100.0}});
    }

protected:
    platform::Result<> apply(QMTrack &, const QMSoundSelection &, QMProcessing &) const override {
        return {};
    }
};

} // namespace

TEST(QMBatchActionManager, ListsActionsByTitleAndReadsThoseOfGroupsToo) {
    QMBatchActionManager manager;
    manager.registerAction<Reverse>();
    manager.registerAction({.title = "Tracks", .subActions = {{}, QMBatchActionManager::action<Echo>()}});
    manager.registerAction({.title = "Amplify"});
    QStringList titles;
    for (const auto &action : manager.actions())
        titles << action.title;
    EXPECT_THAT(titles, ElementsAre("Amplify", "Reverse", "Tracks"));
    EXPECT_THAT(manager.decoders().keys(), testing::UnorderedElementsAre("QMReverseAction", "QMEchoAction"));
}

TEST(QMBatchActionManager, KeepsActionsUnderTheirStoredNames) {
    QMBatchActionManager manager;
    manager.registerAction<Reverse>();
    manager.registerAction<Echo>();
    const auto echo = std::make_shared<Echo>();
    echo->setSettings(QVariantMap{{"delay", 250.0}});
    const auto reverse = std::make_shared<Reverse>();
    reverse->setName("Backwards");
    const auto bytes =
        platform::writeArchive(QVariantList{platform::archivedValue(reverse), platform::archivedValue(echo)});
    ASSERT_TRUE(bytes);

    QVariantMap stored;
    for (const QVariant &object : platform::readPropertyList(*bytes)->toMap()["$objects"].toList())
        if (const QVariantMap map = object.toMap(); map.contains("$classname"))
            stored[map["$classname"].toString()] = map["$classes"].toStringList();
    EXPECT_EQ(stored["QMReverseAction"], (QStringList{"QMReverseAction", "QMBatchAction", "NSObject"}));
    EXPECT_EQ(stored["QMEchoAction"],
              (QStringList{"QMEchoAction", "QMStandardBatchAction", "QMBatchAction", "NSObject"}));

    const auto read = platform::readArchive(*bytes, manager.decoders());
    ASSERT_TRUE(read);
    const QVariantList actions = read->toList();
    EXPECT_EQ(platform::archivedObject<QMBatchAction>(actions[0])->name(), "Backwards");
    EXPECT_EQ(platform::archivedObject<QMBatchAction>(actions[1])->name(), "Echo of 250 ms");
}

TEST(QMBatchActionManager, AnActionsSettingsAreChangedInTheDialogOfItsEffect) {
    QWidget window;
    window.show();
    const auto echo = std::make_shared<Echo>();
    int changes = 0;
    for (const QString end : {"Cancel", "OK"}) {
        echo->setSettings(QVariantMap{{"delay", 40.0}});
        echo->doSettings(&window, [&] { ++changes; });
        auto *delay = dialogInFront()->findChild<QDoubleSpinBox *>("delay");
        EXPECT_EQ(delay->value(), 40);
        type(delay, "250");
        click(dialogInFront(), end);
        EXPECT_EQ(echo->name(), end == "OK" ? "Echo of 250 ms" : "Echo of 40 ms");
        EXPECT_EQ(changes, end == "OK");
    }
}

#include "framework/dialogs/QMFormatController.h"

#include "tests/support/Hands.h"

#include <QDoubleSpinBox>
#include <QTimer>

TEST(QMFormatController, EditsWhatTheFormatKeepsInTheMetadata) {
    QVariantMap prefs = {{"QMTitle", "Nocturne"}, {"QMDelay", 40.0}};
    QMFormatController dialog("EchoWindow");
    auto *delay = dialog.findChild<QDoubleSpinBox *>("delay");
    const auto answer = [&](const QString &button) {
        QTimer::singleShot(0, [&, button] {
            EXPECT_EQ(delay->value(), 40);
            type(delay, "70"); // pressing the button also accepts the typed value
            click(&dialog, button);
        });
        return dialog.runModalForPrefs(prefs);
    };
    EXPECT_FALSE(answer("Cancel"));
    EXPECT_EQ(prefs, (QVariantMap{{"QMTitle", "Nocturne"}, {"QMDelay", 40.0}}));
    EXPECT_TRUE(answer("OK"));
    EXPECT_EQ(prefs, (QVariantMap{{"QMTitle", "Nocturne"}, {"QMDelay", 70.0}}));
}

TEST(QMFormatSettings, AreKnownToFormsByShortNames) {
    QMFormatSettings settings;
    QStringList changes;
    QObject::connect(&settings, &platform::Settings::changed, [&](const QString &key) { changes += key; });
    settings.setValue("bitRate", 128);
    EXPECT_EQ(settings.values(), (QVariantMap{{"QMBitrate", 128}}));
    EXPECT_TRUE(changes.contains("bitRate")); // the control in a form learns of the change by this name
    settings.setValue("bitRate", {});
    EXPECT_TRUE(settings.values().isEmpty());
}

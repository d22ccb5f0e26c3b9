#include "framework/controls/ColorButton.h"

#include "framework/base/SettingsColor.h"
#include "platform/desktop/Binder.h"
#include "tests/support/Hands.h"

#include <QColorDialog>
#include <QVBoxLayout>

/// A colour has its effect while the user is still choosing. Cancel restores the old one.
TEST(ColorButton, ChangesAColorOfTheSettings) {
    platform::DictionarySettings settings;
    settings.setValue("paint", colorToMap(Qt::red));
    QWidget form;
    auto *button = new ColorButton;
    button->setProperty("settingsKey", "paint");
    (new QVBoxLayout(&form))->addWidget(button);
    new platform::Binder(&form, &settings);
    EXPECT_EQ(button->color(), QColor(Qt::red));
    settings.setValue("paint", colorToMap(Qt::green));
    EXPECT_EQ(button->color(), QColor(Qt::green));

    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    activate(form);
    const auto choose = [&](const QColor &color, void (QDialog::*end)()) {
        click(button);
        auto *dialog = qobject_cast<QColorDialog *>(dialogInFront());
        ASSERT_TRUE(dialog);
        dialog->setCurrentColor(color);
        EXPECT_EQ(colorFromMap(settings.value("paint")), color);
        (dialog->*end)();
    };
    choose(Qt::blue, &QDialog::reject);
    EXPECT_EQ(colorFromMap(settings.value("paint")), QColor(Qt::green));
    choose(Qt::blue, &QDialog::accept);
    EXPECT_EQ(colorFromMap(settings.value("paint")), QColor(Qt::blue));
}
